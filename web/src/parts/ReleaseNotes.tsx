import type { ReactNode } from "react";

/** Release notes as they are written: "#" headings, "-" or "*" lists, paragraphs, and **bold** text. */
export function ReleaseNotes({ text }: { text: string }) {
  const blocks: ReactNode[] = [];
  let items: ReactNode[] = [];
  const endList = () => {
    if (items.length === 0) return;
    blocks.push(
      <ul key={blocks.length} className="points">
        {items}
      </ul>,
    );
    items = [];
  };

  const lines = text.split(/\r?\n/).map((line) => line.trim());
  for (const line of lines.filter(Boolean)) {
    const item = /^[-*]\s+(.*)/.exec(line);
    if (item) {
      items.push(<li key={items.length}>{withBold(item[1]!)}</li>);
      continue;
    }
    endList();
    const heading = /^#{1,6}\s+(.*)/.exec(line);
    if (heading) blocks.push(<h3 key={blocks.length}>{withBold(heading[1]!)}</h3>);
    else blocks.push(<p key={blocks.length}>{withBold(line)}</p>);
  }
  endList();
  return <div className="release-notes">{blocks}</div>;
}

function withBold(text: string): ReactNode[] {
  return text.split(/\*\*([^*]+)\*\*/).map((part, at) => (at % 2 ? <strong key={at}>{part}</strong> : part));
}
