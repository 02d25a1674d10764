import { UnbuiltPage } from "../UnbuiltPage";

export default function Dashboard() {
  return <UnbuiltPage title="Dashboard" />;
}
