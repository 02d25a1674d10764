import { UnbuiltPage } from "../UnbuiltPage";

export default function WhatsNewPage() {
  return <UnbuiltPage title="What's new" />;
}
