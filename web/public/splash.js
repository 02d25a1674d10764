// What people see until the window is drawn. It stands alone, so that it still speaks when the rest fails to load.
(() => {
  const SLOW_AFTER_MS = 15000;
  const STUCK_AFTER_MS = 45000;

  const splash = document.getElementById("splash");
  const status = splash.querySelector("[role=status]");
  let failed = false;
  let wayOut = false;

  function fail(why) {
    failed = true;
    status.textContent = `Quelvane could not start: ${why}`;
    status.className = "failed";
    splash.querySelector(".load").hidden = true;
    offerWayOut();
  }

  function offerWayOut() {
    if (wayOut) return;
    wayOut = true;
    const actions = document.createElement("div");
    actions.className = "actions";
    actions.append(button("Try again", "button primary", restart), button("Close", "button", close));
    splash.append(actions);
  }

  function button(label, className, onclick) {
    return Object.assign(document.createElement("button"), { textContent: label, className, onclick });
  }

  // A new process: reloading alone would only hear of the same failed start again.
  async function restart() {
    try {
      await window.core.invoke("startup_restart");
    } catch {
      location.reload();
    }
  }

  // As the window's own button: it hides, or asks whether to quit where nothing could bring it back.
  function close() {
    window.core?.invoke("plugin:window|close", { label: "main" }).catch(() => {});
  }

  function afterWaiting(ms, tell) {
    setTimeout(() => {
      if (splash.isConnected && !failed) tell();
    }, ms);
  }

  afterWaiting(SLOW_AFTER_MS, () => {
    status.textContent = "This is taking longer than usual…";
  });
  afterWaiting(STUCK_AFTER_MS, () => {
    status.textContent = "Quelvane is taking a long time to start.";
    offerWayOut();
  });

  // The error of a script that does not load stays with its element: only capturing hears it. A picture may be missing.
  addEventListener(
    "error",
    ({ target, message }) => {
      const picture = target instanceof Element && target.tagName !== "SCRIPT";
      if (splash.isConnected && !picture) fail(message || "part of the app could not be loaded");
    },
    true,
  );
  addEventListener("unhandledrejection", ({ reason }) => {
    if (splash.isConnected) fail(reason?.message ?? String(reason));
  });

  window.__splash = { fail };
})();
