import { UnbuiltPage } from "../UnbuiltPage";

export default function UsagePage() {
  return <UnbuiltPage title="Usage" />;
}
