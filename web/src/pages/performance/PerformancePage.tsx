import { UnbuiltPage } from "../UnbuiltPage";

export default function PerformancePage() {
  return <UnbuiltPage title="Performance" />;
}
