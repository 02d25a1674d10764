import { UnbuiltPage } from "../UnbuiltPage";

export default function ProtectionPage() {
  return <UnbuiltPage title="Protection" />;
}
