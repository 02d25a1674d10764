import { UnbuiltPage } from "../UnbuiltPage";

export default function QuarantinePage() {
  return <UnbuiltPage title="Quarantine" />;
}
