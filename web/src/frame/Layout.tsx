import { useEffect, useLayoutEffect, useRef } from "react";
import { invoke, listen } from "../core/call";
import { onWindows, platform } from "../core/platform";
import { BackLink, goTo, returnToPlace, usePath } from "../core/router";
import { useStore } from "../core/store";
import { useMedia } from "../core/useMedia";
import { whileVisible } from "../core/whileVisible";
import { Icon } from "../parts/Icon";
import { app } from "../stores/app";
import { fleet } from "../stores/fleet";
import { protection } from "../stores/protection";
import { quickFixRequest } from "../stores/quickFixes";
import { updates } from "../stores/updates";
import { ConfirmationDialog } from "./ConfirmationDialog";
import { CutoffBanner } from "./CutoffBanner";
import { ErrorScreen } from "./ErrorScreen";
import { InvitationDialog } from "./InvitationDialog";
import { keepKeyboardPlace } from "./keyboardPlace";
import { isInSidebar } from "./navigation";
import { CurrentPage } from "./pages";
import { Sidebar } from "./Sidebar";
import { TitleBar } from "./TitleBar";
import { UpdateBanner } from "./UpdateBanner";
import { useShortcuts } from "./useShortcuts";
import { WhatsNewDialog } from "./WhatsNewDialog";
import { WatchingNotice } from "./WatchingNotice";

const ASK_PROTECTION_EVERY_MS = 5000;
const ASK_FLEET_EVERY_MS = 600_000;

/** The window: what every page has around it. */
export function Layout() {
  const path = usePath();
  const main = useFocusOn(path);
  const runsInApp = useStore(protection, (state) => state.runsInApp);
  useShortcuts();
  useEffect(keepKeyboardPlace, []);
  useEffect(openAskedPages, []);
  useEffect(() => void updates.init(), []);
  useEffect(quickFixRequest.watch, []);
  useEffect(() => whileVisible(protection.fetch, ASK_PROTECTION_EVERY_MS), []);
  // Whoever carries the protection work knows the membership: before, there may have seemed to be none.
  useEffect(() => whileVisible(fleet.fetch, ASK_FLEET_EVERY_MS), [runsInApp]);
  useEffect(() => {
    const { classList } = document.documentElement;
    if (!classList.contains("dark") && !classList.contains("light")) app.setTheme(app.get().theme);
    void app.fetchVersion();
  }, []);
  // What the desktop prefers may be known late, and changes.
  const prefersLight = useMedia("(prefers-color-scheme: light)");
  useEffect(() => {
    if (app.get().theme === "system") app.setTheme("system");
  }, [prefersLight]);
  useEffect(() => app.set({ currentPage: path.split("/")[1] || "dashboard" }), [path]);

  return (
    <div className="window">
      <TitleBar />
      {/* Banners and dialogs that belong to no page: each is a component of its feature, and shows itself. */}
      <CutoffBanner />
      <UpdateBanner />
      <InvitationDialog />
      <WatchingNotice />
      <div className="body">
        <Sidebar />
        <main className="main" key={path} ref={main} tabIndex={-1}>
          {!onWindows() && !isInSidebar(path, platform.get().os) && (
            <div className="back">
              <BackLink title="Alt+←">
                <Icon name="left" />
                Back
              </BackLink>
            </div>
          )}
          <ErrorScreen>
            <CurrentPage path={path} />
          </ErrorScreen>
        </main>
      </div>
      <WhatsNewDialog />
      <ConfirmationDialog />
    </div>
  );
}

/** Has the keyboard go on in the page that opens, not in the menu that led there. */
function useFocusOn(path: string) {
  const main = useRef<HTMLElement>(null);
  const shown = useRef(path);
  useLayoutEffect(() => {
    // A page may have it begin further on.
    if (shown.current !== path && !main.current!.contains(document.activeElement)) returnToPlace(main.current!);
    shown.current = path;
  }, [path]);
  return main;
}

/** Opens the pages that launch arguments and later launches ask for. */
function openAskedPages() {
  const open = (page: string | null) => {
    if (page?.startsWith("/")) goTo(page);
  };
  const takePending = () => invoke("take_pending_page").catch(() => null);
  void takePending().then(open);
  return listen("app://open-page", (page) => {
    open(page);
    // It also waits there: taken now, a reload does not open it again.
    void takePending();
  });
}
