import type { ReactNode } from "react";

interface Props {
  /** The page's name. */
  name: string;
  /** What leads in its place: the name then stands small above. */
  news?: ReactNode;
  /** The buttons of the page. */
  actions: ReactNode;
  /** Beside news: the same in marks. */
  marks?: ReactNode;
  /** How it stands, in paragraphs. */
  children?: ReactNode;
}

/** The head of a page that has something to do, and perhaps news. */
export function PageHead({ name, news, actions, marks, children }: Props) {
  if (!news) {
    return (
      <header className="title control">
        <div>
          <h1>{name}</h1>
          {children}
        </div>
        <div className="actions">{actions}</div>
      </header>
    );
  }
  return (
    <header className="lead">
      <div>
        <h1>
          <small>{name}</small> {news}
        </h1>
        {children}
        <div className="actions">{actions}</div>
      </div>
      {marks}
    </header>
  );
}
