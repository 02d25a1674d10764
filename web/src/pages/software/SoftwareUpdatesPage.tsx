import { UnbuiltPage } from "../UnbuiltPage";

export default function SoftwareUpdatesPage() {
  return <UnbuiltPage title="Software Updates" />;
}
