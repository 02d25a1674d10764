import { UnbuiltPage } from "../UnbuiltPage";

export default function DeviceHealthPage() {
  return <UnbuiltPage title="Device Health" />;
}
