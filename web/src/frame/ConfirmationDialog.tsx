import { Dated } from "../parts/Dated";
import { Dialog } from "../parts/Dialog";
import { Icon } from "../parts/Icon";
import { confirmation } from "../stores/confirmation";
import { useStore } from "../stores/store";

/** Shows the question that confirmation.ask() was given. */
export function ConfirmationDialog() {
  const { count, question } = useStore(confirmation, (state) => state);
  if (!question) return null;
  const danger = question.tone === "danger";
  return (
    <Dialog
      key={count}
      role="alertdialog"
      labelledBy="question"
      describedBy={question.body && "effect"}
      onDismiss={() => confirmation.answer(false)}
    >
      <h2 id="question">
        {danger && <Icon name="warning" />}
        {question.title}
      </h2>
      {question.body && (
        <p id="effect">
          <Dated>{question.body}</Dated>
        </p>
      )}
      <div className="actions">
        <button className="button" onClick={() => confirmation.answer(false)}>
          {question.cancel ?? "Cancel"}
        </button>
        <button
          className={danger ? "button danger" : "button primary"}
          onClick={() => confirmation.answer(true)}
        >
          {question.confirm}
        </button>
      </div>
    </Dialog>
  );
}
