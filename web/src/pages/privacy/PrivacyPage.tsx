import { UnbuiltPage } from "../UnbuiltPage";

export default function PrivacyPage() {
  return <UnbuiltPage title="Privacy" />;
}
