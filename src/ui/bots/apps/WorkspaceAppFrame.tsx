/*
 * Shows a bot's app in a sandboxed iframe and connects it with the studio. AppFrame loads the
 * page's HTML and hands its prompts, errands and database requests to the callbacks given here;
 * changes to the data, the desk and the stream's cues go back through app.tell. The state trouble
 * decides whether the iframe or a message in its place is drawn. One effect sets up all
 * connections for the present iframe and ends them together when the address, bot, workspace or
 * trouble changes.
 */
import { AppWindow } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botIdInAddress, isOverlayAddress, isSameApp } from "#bots/apps/app-address.ts";
import { noteOpenApp } from "#bots/apps/open-apps.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { appFrameSandbox } from "#common/bots/app-frame.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { classes } from "../../kit/classes.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Banner } from "../../kit/layout/Banner.tsx";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { Spinner } from "../../kit/signs/Spinner.tsx";
import { AppFrame } from "./app-frame.ts";
import { AppMaker } from "./AppMaker.tsx";
import { connectDatabase } from "./connect-database.ts";
import { doErrand } from "./do-errand.ts";
import { followDesk } from "./follow-desk.ts";
import { sendAppPrompt } from "./send-app-prompt.ts";
import { useAppPlaces, type AppPlace } from "./use-app-places.ts";

interface WorkspaceAppFrameProps {
  url: string;
  title: string;
  isActive: boolean;
}

/**
 * Null while the app may run, "unknown" when no page was found for its address, "given up" when
 * AppFrame has stopped it.
 */
type Problem = "unknown" | "given up" | null;

/** A bot's app, closed off from the studio and the web. Hidden apps stay mounted and run on. */
export function WorkspaceAppFrame({ url, title, isActive }: WorkspaceAppFrameProps) {
  const element = useRef<HTMLIFrameElement>(null);
  const [problem, setProblem] = useState<Problem>(null);
  // Turns true with the iframe's load event and until then keeps the spinner up. Giving up sets it
  // back, so that another try starts with the spinner again.
  const [isHere, setIsHere] = useState(false);
  const botId = botIdInAddress(url);
  // With another project, the app shows what it holds there.
  const { workspaceId, isEmptyHere, others } = useAppPlaces(url);
  // The first other place is offered, and only while the app is empty in this one.
  const [elsewhere] = isEmptyHere ? others : [];
  // It may be deleted in another window, and come back.
  const isBotGone = useServiceState(botManager, ({ bots }) => botId !== "" && !bots.some(({ id }) => id === botId));
  // A missing bot goes before the stored problem. If the bot comes back, this falls back to
  // problem, the iframe is drawn again, and the effect runs anew because it depends on trouble.
  const trouble = isBotGone ? "unknown" : problem;

  useEffect(() => {
    const frame = element.current;
    // While a message is drawn in place of the app, there is no iframe to connect.
    if (!frame) return;
    // The callbacks name app, which is assigned only further down. That holds as long as
    // connectDatabase calls none of them before it returns.
    const database = botId
      ? connectDatabase({
        workspaceId, botId, onChange: (change) => app.tell(change), onPage: () => app.start(),
        onLost: () => showToast("This app wants to keep more in one piece than fits, so your last change there isn't saved. Ask its bot to divide it up.", { tone: "failed" }),
      })
      : null;
    const app = new AppFrame(frame, {
      hasHost: getShellBridge() !== null,
      async load() {
        const html = await botManager.getWorkspaceHtmlForUrl(url, true);
        // The missing page becomes a message on the next render; load still has to return a string
        // for now.
        if (html === null) setProblem("unknown");
        else nameTab(url, html);
        return html ?? "";
      },
      // Without a bot there is nobody to prompt, and the prompt is dropped.
      onPrompt: (prompt) => void (botId && sendAppPrompt(botId, workspaceId, prompt)),
      onErrand: (errand) => void doErrand(errand, (answer) => app.tell(answer)),
      onRequest: (request, isOwners) => database?.answer(request, isOwners),
      onGivenUp: () => {
        setProblem("given up");
        setIsHere(false);
      },
    });
    // Whatever is started for this iframe puts its end in this list. An entry left out would go on
    // telling an app that has stopped.
    const stops = [
      () => app.stop(),
      () => database?.stop(),
      followDesk(botId, (change) => app.tell(change)),
      isOverlayAddress(url) ? onBroadcast("daravor_obs_overlay", (cue) => app.tell(cue)) : () => {},
      noteOpenApp(url, () => app.read(), () => frame.closest("[inert]") === null),
      onWindowEvent("daravor-reload-bot-ui", (changed) => {
        // The event reaches every mounted app, so each compares the address with its own, whatever
        // the case of its letters.
        if (changed.toLowerCase() === url.toLowerCase()) app.start();
      }),
    ];
    return () => stops.forEach((stop) => stop());
  }, [url, botId, workspaceId, trouble]);

  // A hidden app is made transparent and inert, as unmounting would end its page. The check for
  // inert given to noteOpenApp above relies on this attribute.
  return (
    <div className={classes("absolute inset-0 flex flex-col", !isActive && "pointer-events-none opacity-0")} inert={!isActive}>
      {trouble === null && <AppMaker botId={botId} />}
      {trouble === null && elsewhere && (
        <Banner tone="neutral" action={<Button size="small" onClick={() => void showInstead(url, elsewhere)}>Show it</Button>}>
          {`This app was used ${elsewhere.name}.`}
        </Banner>
      )}
      {trouble === null && !isHere && <span className="absolute inset-0 grid place-items-center"><Spinner /></span>}
      {trouble === null && (
        <iframe
          ref={element}
          title={title || "App"}
          sandbox={appFrameSandbox}
          onLoad={() => setIsHere(true)}
          // Until its page comes, it is white.
          className={classes("min-h-0 w-full flex-1 border-0 bg-pane", !isHere && "opacity-0")}
        />
      )}
      {trouble === "unknown" && <EmptyState icon={AppWindow}>The bot of this app isn't here any more. Close the tab.</EmptyState>}
      {trouble === "given up" && (
        <EmptyState icon={AppWindow} action={<Button onClick={() => setProblem(null)}>Try again</Button>}>
          This app kept leaving its page or got in your way, so it was stopped. Ask its bot to mend it.
        </EmptyState>
      )}
    </div>
  );
}

/** With another project, the bot shows another page there. */
function nameTab(url: string, html: string): void {
  // The title is read from the page's HTML by a parser that runs none of its scripts.
  const tab = dockedBrowserAgent.tabs.find((some) => isSameApp(some.url, url));
  if (tab) dockedBrowserAgent.updateTabUrlAndTitle(tab.id, "", new DOMParser().parseFromString(html, "text/html").title);
}

/** An empty app needs no tab beside the one that is meant. */
async function showInstead(url: string, { open }: AppPlace): Promise<void> {
  // Looked up before the other place opens, so that the tab closed at the end is the one that
  // showed the empty app. If opening fails, that tab stays.
  const empty = dockedBrowserAgent.tabs.find((tab) => isSameApp(tab.url, url));
  await open();
  if (empty) await dockedBrowserAgent.closeTab(empty.id);
}
