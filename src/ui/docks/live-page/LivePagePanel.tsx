/*
 * Shows the owner's app in a webview and ties what happens there to the section that is being
 * worked on. The project's server gives the address, the webview reports its page and its
 * navigation back, and the toolbar and drawer work from that. Messages, faults and the offer to
 * ask about a picked element meet in the footer. The active card sits in a shared store and can
 * change while a pick is under way, so code that runs late reads the store again instead of the
 * rendered card.
 */
import { AppWindow, Crosshair, Lock, LockOpen, PanelBottom, Play } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import type { DockedViewState } from "#common/operations/docked-view-operations.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import { cardContext, getCardContext } from "#workbench/card-context/card-context-store.ts";
import { getCardScopedFiles, isHeldToCard } from "#workbench/card-context/visual-card.ts";
import { focusComposer } from "../../chat/composer/focus-composer.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Banner } from "../../kit/layout/Banner.tsx";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { sendPanelPrompt } from "../app/send-panel-prompt.ts";
import type { DockWorkspacePlan } from "../app/workspace-plan.ts";
import { BrowserToolbar } from "../browser/BrowserToolbar.tsx";
import { askAboutPicked, keepPickedElement, previewRoleScript, toggleScopeLock } from "./card/card-actions.ts";
import { filesOfPage } from "./card/files-of-page.ts";
import { useLastGreenTag } from "./card/use-card-facts.ts";
import { forgetFault, noteConsoleMessage, noteFailedLoad } from "./fault-capture.ts";
import { readLiveAddress } from "./live-address.ts";
import { recordSteps } from "./lens/qa-recorder.ts";
import { useLensNotes } from "./lens/use-lens-notes.ts";
import { LiveWebview, type LiveWebviewHandle } from "./LiveWebview.tsx";
import { PageDrawer } from "./PageDrawer.tsx";
import { pickElement } from "./pick/pick-element.ts";
import { asPreviewRole } from "./preview-roles.ts";
import { useLiveAddress } from "./use-live-address.ts";
import { useProjectServer } from "./use-project-server.ts";

interface LivePagePanelProps {
  cwd: string;
  plan: DockWorkspacePlan;
}

/**
 * Holds until the webview reports its first state, so the toolbar has something to show.
 */
const noPage: DockedViewState = { url: "", title: "", isLoading: false, canGoBack: false, canGoForward: false };

/** The owner's app as it runs. What he points at in it, his next words are about. */
export function LivePagePanel({ cwd, plan }: LivePagePanelProps) {
  const card = useServiceState(cardContext, ({ activeCard }) => activeCard);
  const role = asPreviewRole(card?.activePreviewRole);
  // Where a section is worked on in a folder of its own, it also runs there.
  const folder = card?.activeWorktreePath ?? cwd;
  const panel = useRef<HTMLDivElement>(null);
  // Null while no address is open, because the webview isn't rendered then. Each use has to allow
  // for that.
  const view = useRef<LiveWebviewHandle>(null);
  const [server, startServer] = useProjectServer(folder, panel);
  const [page, setPage] = useState(noPage);
  const { url, isElsewhere, noteAddress, open } = useLiveAddress(server, card?.route ?? "/", view);
  // Keeps the message together with the card it was said under, so that a change of card hides it
  // without an effect to clear it.
  const [said, setSaid] = useState({ text: "", cardId: card?.cardId });
  // Takes the card from the store at the moment of the call: after an await, the card of this
  // render may be an old one.
  const setStatus = (text: string) => setSaid({ text, cardId: getCardContext().activeCard?.cardId });
  // What was said of another section says nothing of this one.
  const status = said.cardId === card?.cardId ? said.text : "";
  // Serves both as the sign that a pick is under way and as the means to cancel it.
  const [pick, setPick] = useState<AbortController | null>(null);
  const [areDetailsShown, setDetailsShown] = useState(false);
  const greenTag = useLastGreenTag(cwd, areDetailsShown);
  // An address that doesn't parse gives null and so counts as the root. Query and hash are left
  // out, so /cart?step=2 becomes /cart.
  const route = URL.parse(page.url)?.pathname ?? "/";
  const [lensNotes, noteInLens] = useLensNotes(cwd, { route, sectionTitle: card?.title ?? "Current page" });
  // Set from the drawer, and shown in the footer when the card has no fault of its own to tell.
  const [productionFault, setProductionFault] = useState("");
  // Cancels a pick when the panel goes away. It also runs when a pick ends by itself, where
  // aborting the finished controller changes nothing.
  useEffect(() => () => pick?.abort(), [pick]);

  async function togglePick() {
    // The second press just cancels. The run that began the pick resets the state in its finally
    // block.
    if (pick) return pick.abort();
    // Needs both: the webview to pick in, and an address that is open in it.
    if (!view.current || !url) return setStatus("Open a running localhost page in Live Page to pick elements.");
    const controller = new AbortController();
    setPick(controller);
    setStatus("🎯 Click any element on the Live Page (Esc to cancel)...");
    try {
      const { activeCard } = getCardContext();
      // With an active card, the files are those of its section. Without one, they are worked out
      // from the atlas index and the address that the webview shows now.
      const files = activeCard ? getCardScopedFiles(activeCard) : filesOfPage(appAtlas.getState().index, view.current.getURL());
      const picked = await pickElement(view.current, { cwd: folder, files, signal: controller.signal });
      // An empty result means that nothing was picked. Otherwise keepPickedElement stores the
      // element and its answer becomes the message.
      setStatus(picked ? keepPickedElement(picked) : "Element picker cancelled.");
      // He will say next what is to become of it.
      if (picked) focusComposer();
    } catch {
      // Reached by a failure in any step above, so the owner gets a message instead of an
      // unhandled rejection.
      setStatus("Could not attach picker to current page.");
    } finally {
      // Runs on success, cancel and failure alike. Without it the Pick button would stay pressed,
      // and the next press would abort a pick that is already over.
      setPick(null);
    }
  }

  function tellRole() {
    // A page that can't run the script just stays without the role, as the failure is swallowed.
    view.current?.executeJavaScript(previewRoleScript(role)).catch(() => {});
  }

  const isLocked = isHeldToCard(card);
  const picked = card?.pickedElement;
  // The card's own fault comes first. The other one also steps in where the card is marked as
  // faulty but has no summary.
  const fault = (card?.hasRuntimeFault && card.lastFaultSummary) || productionFault;
  return (
    <div
      ref={panel}
      className="flex min-h-0 flex-1 flex-col"
      onKeyDownCapture={(event) => {
        // Caught on the way down, before a field or the drawer can act on it. While no pick is
        // under way, Escape passes through untouched.
        if (event.key !== "Escape" || !pick) return;
        event.preventDefault();
        event.stopPropagation();
        pick.abort();
      }}
    >
      <BrowserToolbar
        addressLabel="Path in your app"
        page={page}
        onAddress={(typed) => {
          // What was typed is read against the server's address. If open then returns false, the
          // page stays as it is and the owner is told why.
          const address = readLiveAddress(typed, server.url);
          if (!open(address)) setStatus("The live page shows what this computer serves. Other pages open in the dock's Browser.");
        }}
        onTravel={(step) => view.current?.travel(step)}
      >
        <Button icon={Crosshair} kind={pick ? "primary" : "secondary"} aria-pressed={pick !== null} onClick={() => void togglePick()}>Pick</Button>
        <IconButton
          icon={isLocked ? Lock : LockOpen}
          label={isLocked ? `Let ${BrandConfig.assistantName} edit all files` : `Keep ${BrandConfig.assistantName}'s edits to this section`}
          isPressed={isLocked}
          onClick={() => setStatus(toggleScopeLock(plan.planTitle, filesOfPage(appAtlas.getState().index, page.url)))}
        />
        <IconButton icon={PanelBottom} label="The section behind the page" isPressed={areDetailsShown} onClick={() => setDetailsShown(!areDetailsShown)} />
      </BrowserToolbar>
      {url && !isElsewhere && server.state === "stopped" && (
        <Banner tone="waiting" action={<Button size="small" icon={Play} onClick={startServer}>Start it</Button>}>{server.error || "Your app doesn't run any more."}</Banner>
      )}
      <div data-live-page={url ? "" : undefined} className="relative flex min-h-0 flex-1">
        {url ? (
          <LiveWebview
            ref={view}
            label="Your app"
            url={url}
            role={role}
            onState={setPage}
            onConsole={noteConsoleMessage}
            onFailedLoad={noteFailedLoad}
            onNavigate={(address, isNewPage) => {
              // Each navigation updates the address, but the steps below are for a new page alone.
              // That page knows nothing of scripts run in the one before, so the role and a
              // running recording have to be set up again, and the old page's fault is dropped.
              noteAddress(address);
              if (!isNewPage) return;
              forgetFault();
              tellRole();
              if (lensNotes.isRecording && view.current) void recordSteps(view.current).catch(() => {});
            }}
          />
        ) : (
          <NoPage state={server.state} error={server.error} onStart={startServer} />
        )}
      </div>
      {areDetailsShown && (
        <PageDrawer
          cwd={cwd}
          plan={plan}
          card={card}
          greenTag={greenTag}
          view={view}
          route={route}
          lensNotes={lensNotes}
          onLensNote={noteInLens}
          onStatus={setStatus}
          onFault={setProductionFault}
        />
      )}
      {(status || picked || fault) && (
        <footer className="flex min-h-9 items-center gap-2 border-t border-line px-3 py-1">
          <div className="min-w-0 flex-1">
            {fault && <StatusLine tone="failed">{fault}</StatusLine>}
            {status && <StatusLine tone={pick ? "running" : "neutral"}>{status}</StatusLine>}
          </div>
          {picked && !pick && <Button size="small" onClick={() => askAboutPicked(picked, sendPanelPrompt)}>Ask about it</Button>}
        </footer>
      )}
    </div>
  );
}

function NoPage({ state, error, onStart }: { state: "unknown" | "stopped" | "starting" | "running"; error: string; onStart: () => void }) {
  // Shows nothing until the server's state is known, so that no start button flashes up for an app
  // that already runs.
  if (state === "unknown") return null;
  // Keeps the button busy during the start. An error takes the place of either text.
  const isStarting = state === "starting";
  return (
    <EmptyState icon={AppWindow} action={<Button kind="primary" icon={Play} isBusy={isStarting} onClick={onStart}>Start the app</Button>}>
      {error || (isStarting ? "Your app is starting." : "Start your app, and its pages show here as they run.")}
    </EmptyState>
  );
}
