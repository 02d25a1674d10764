import { useEffect, useMemo } from "react";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { account } from "../../stores/account";
import { createBreachWatch } from "../../stores/breachWatch";
import { BreachAnswer } from "./BreachAnswer";
import { PasswordCheck } from "./PasswordCheck";
import { Steps } from "./Steps";
import { Watch } from "./Watch";

const TEN_MINUTES_MS = 600_000;

/** Whether the person's address is in a data breach, and what to do about it. */
export default function PrivacyPage() {
  const user = useStore(account, (state) => state.user);
  const watch = useMemo(createBreachWatch, [user]);
  const { status } = useStore(watch, (state) => state);
  useEffect(() => (user ? whileVisible(watch.fetch, TEN_MINUTES_MS) : undefined), [user, watch]);

  return (
    <div className="page">
      <BreachAnswer watch={watch} />
      {user && status?.state === "checked" && status.breaches.length > 0 && (
        <Steps watch={watch} userId={user.user_id} breaches={status.breaches} />
      )}
      <Watch watch={watch} />
      <PasswordCheck />
      <WebsiteWarning />
    </div>
  );
}

/** The way to a check that people look for here, and that no menu leads to. */
function WebsiteWarning() {
  return (
    <section className="section control">
      <h2>Does a website show a warning?</h2>
      <p>See whether it is the website, this computer or the network, and what to do.</p>
      <Link className="button small" to="/health#website">
        Check a website
      </Link>
    </section>
  );
}
