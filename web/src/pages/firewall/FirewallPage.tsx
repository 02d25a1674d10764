import { UnbuiltPage } from "../UnbuiltPage";

export default function FirewallPage() {
  return <UnbuiltPage title="Firewall" />;
}
