import { UnbuiltPage } from "../UnbuiltPage";

export default function WatchingPage() {
  return <UnbuiltPage title="What's Watching" />;
}
