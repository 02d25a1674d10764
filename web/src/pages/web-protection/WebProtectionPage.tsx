import { UnbuiltPage } from "../UnbuiltPage";

export default function WebProtectionPage() {
  return <UnbuiltPage title="Web Protection" />;
}
