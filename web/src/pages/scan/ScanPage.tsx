import { UnbuiltPage } from "../UnbuiltPage";

export default function ScanPage() {
  return <UnbuiltPage title="Scan" />;
}
