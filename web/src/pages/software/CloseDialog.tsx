import type { UpdateRequest } from "../../core/features/software";
import { showName } from "../../formats/paths";
import { Dialog } from "../../parts/Dialog";
import { keyOf } from "./apps";
import { tellPrograms } from "./sentences";

interface Props {
  requests: UpdateRequest[];
  later(): void;
  closed(): void;
}

/** Asks people to close the programs that can't be updated while they are open. */
export function CloseDialog({ requests, later, closed }: Props) {
  const one = requests.length === 1;
  const title = one
    ? `Close ${showName(requests[0]!.name) || "the app"} to update it`
    : "Close these apps to update them";
  return (
    <Dialog
      title={title}
      about={<p>Save your work first. Quelvane never closes an app for you.</p>}
      onDismiss={later}
    >
      {requests.map((request) => (
        <p key={keyOf(request)}>
          <strong>{showName(request.name)}</strong>
          {request.last?.kind === "needs_close" && ` · open: ${tellPrograms(request.last.programs)}`}
        </p>
      ))}
      <p>
        Or choose Later: {one ? "it updates by itself" : "they update by themselves"} once you close{" "}
        {one ? "it" : "them"}.
      </p>
      <div className="actions">
        <button className="button" onClick={later}>
          Later
        </button>
        <button className="button primary" onClick={closed}>
          I've closed {one ? "it" : "them"}, update now
        </button>
      </div>
    </Dialog>
  );
}
