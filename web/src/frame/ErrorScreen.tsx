import { Component, type ErrorInfo, type ReactNode } from "react";
import { askWindow, errorText } from "../core/call";
import { reportProblem } from "../core/pageProblems";

interface Props {
  /** Whether it stands in for everything in the window: then it can also close the window. */
  wholeWindow?: boolean;
  children: ReactNode;
}

/** Shows its children, or why they could not be drawn. */
export class ErrorScreen extends Component<Props, { failure: { error: unknown } | null }> {
  state = { failure: null as { error: unknown } | null };

  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } };
  }

  componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error("A screen could not be drawn:", error);
    const stack = error instanceof Error ? error.stack : "";
    reportProblem({
      kind: "screen",
      message: `A screen could not be drawn: ${errorText(error)}`,
      detail: `${stack}\n${componentStack}`,
    });
  }

  render() {
    const { failure } = this.state;
    if (!failure) return this.props.children;
    return (
      <div className="page" role="alert">
        <header className="lead">
          <div>
            <h1>This screen could not be shown</h1>
            <p>Protection is not affected. Reloading usually puts it right.</p>
            <p className="error">{errorText(failure.error)}</p>
            <div className="actions">
              <button className="button primary" onClick={() => location.reload()}>
                Reload
              </button>
              {this.props.wholeWindow && (
                <button className="button" onClick={() => askWindow("close")}>
                  Close
                </button>
              )}
            </div>
          </div>
        </header>
      </div>
    );
  }
}
