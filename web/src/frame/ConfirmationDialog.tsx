import { useStore } from "../core/store";
import { Dated } from "../parts/Dated";
import { Dialog } from "../parts/Dialog";
import { confirmation } from "../stores/confirmation";

/** Shows the question that confirmation.ask() was given. */
export function ConfirmationDialog() {
  const { count, question } = useStore(confirmation, (state) => state);
  if (!question) return null;
  const { title, body, confirm, cancel = "Cancel" } = question;
  const danger = question.tone === "danger";
  return (
    <Dialog
      key={count}
      role="alertdialog"
      title={title}
      sign={danger ? "critical" : undefined}
      about={
        body && (
          <p>
            <Dated>{body}</Dated>
          </p>
        )
      }
      onDismiss={() => confirmation.answer(false)}
    >
      <div className="actions">
        <button className="button" onClick={() => confirmation.answer(false)}>
          {cancel}
        </button>
        <button
          className={danger ? "button danger" : "button primary"}
          onClick={() => confirmation.answer(true)}
        >
          {confirm}
        </button>
      </div>
    </Dialog>
  );
}
