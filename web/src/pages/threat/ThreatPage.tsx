import { UnbuiltPage } from "../UnbuiltPage";

export default function ThreatPage() {
  return <UnbuiltPage title="Threat" />;
}
