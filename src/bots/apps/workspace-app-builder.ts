import type { BotOperations } from "#common/operations/bot-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { openBotDatabase } from "../database/open-bot-database.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { buildObsLiveOverlayHtml } from "../vertical/obs-overlay.ts";
import { appAddressOf, botIdInAddress, isOverlayAddress, overlayAddress, pageInAddress, workspaceInAddress } from "./app-address.ts";
import { findOwnPage, findPlaceOfPage, keepOwnPage, showOwnPage, tellPages, withoutOwnPage } from "./own-page.ts";
import { buildAppCopy, buildWorkspaceAppHtml, buildForeignPage, type AppPage } from "./page/page-skeleton.ts";
import { buildSpecializedBodyForBot, isOwnBody } from "./templates/app-body.ts";
import { playmatBotId } from "./templates/playmat-print.ts";
import { workspaceOf } from "./workspace-of.ts";

export interface BotWorkspaceUiRequest {
  bot: BotRecord;
  /** That of the project on screen without one. */
  workspaceId?: string | undefined;
  /** Of the tab. By itself it shows the page of this title. */
  customTitle?: string | undefined;
  /** The page that the bot has written. It stays; one of another title takes its place on screen, and an empty one takes it away. */
  customHtmlBody?: string | undefined;
  /** What the app is to remember besides what it remembers already. */
  stateJson?: Readonly<Record<string, unknown>> | undefined;
  /** Only false keeps the page out of the docked browser. */
  openInDockedBrowser?: boolean | undefined;
  /** It then waits behind a panel in which the owner writes. */
  isAgentsStep?: boolean | undefined;
  /** A model asks for it that has read something from outside. */
  hasReadOutside?: boolean | undefined;
}

export interface OpenedWorkspaceUi {
  ok: true;
  url: string;
  /** Of the page as a file; "" where there is none. */
  filePath: string;
  /** For the model and the owner. */
  summary: string;
  /** What else the app can show, for the model. */
  otherPages: string[];
}

/** A longer one would end the connection to the host. */
const longestFile = 8_000_000;
const overlayFile = "obs-live-overlay.html";
const streamDirectors = ["official-tcg-pack-rip-stream-director", "official-obs-gesture-director"];

/** Builds the apps of bots: one page for each, from its record, what it keeps and what it has written itself. */
export class BotWorkspaceAppBuilder {
  readonly #pages = new Map<string, AppPage>();
  #findBot: (botId: string) => BotRecord | undefined = () => undefined;

  /** Without one, no address has a page. */
  registerBotLookup(findBot: (botId: string) => BotRecord | undefined): void {
    this.#findBot = findBot;
  }

  /** Null where nobody has the address. Forced, the page is built anew with what the bot keeps by now. */
  async getWorkspaceHtmlForUrl(url: string, isForced = false): Promise<string | null> {
    const built = this.#pages.get(url);
    if (built && !isForced) return buildWorkspaceAppHtml(built);
    const foreign = pageInAddress(url);
    if (foreign !== null) return buildForeignPage(foreign);
    if (isOverlayAddress(url)) return buildForeignPage(buildObsLiveOverlayHtml(noteFor(await writeOverlay())));
    const bot = this.#findBot(botIdInAddress(url));
    if (!bot) return built ? buildWorkspaceAppHtml(built) : null;
    const page = await this.#describe({ bot, workspaceId: workspaceInAddress(url) });
    this.#pages.set(url, page);
    return buildWorkspaceAppHtml(page);
  }

  async #describe({ bot, workspaceId: wanted, customTitle, customHtmlBody, stateJson }: BotWorkspaceUiRequest): Promise<AppPage> {
    const workspaceId = workspaceOf(bot.id, wanted);
    const database = await openBotDatabase();
    const ownPage = findOwnPage(database, workspaceId, bot.id);
    const { uiState, collections, sharedCollections } = database.getBotSnapshotForUi(workspaceId, bot.id);
    return {
      title: customTitle || ownPage?.title || titleOf(bot),
      body: buildSpecializedBodyForBot({ ...bot, desktopPrograms: bot.id === playmatBotId ? await findDesktopPrograms() : [] }, customHtmlBody ?? ownPage?.html),
      data: {
        workspaceId,
        botId: bot.id,
        state: { ...uiState, ...stateJson, botId: bot.id, workspaceId, updatedAt: Date.now() },
        collections: withoutOwnPage(collections),
        sharedCollections,
      },
    };
  }

  async openOrUpdateBotWorkspaceUi(request: BotWorkspaceUiRequest): Promise<OpenedWorkspaceUi> {
    const { bot, customTitle = "", customHtmlBody: written, stateJson, openInDockedBrowser = true, hasReadOutside } = request;
    // Only an empty one takes the bot's page away: a model that writes "same as before" must not.
    const customHtmlBody = written?.trim() && !isOwnBody(written) ? undefined : written;
    const database = await openBotDatabase();
    const workspaceId = findPlaceOfPage(database, workspaceOf(bot.id, request.workspaceId), bot.id, customTitle, customHtmlBody !== undefined);
    if (stateJson) database.setState(workspaceId, bot.id, stateJson, { hasReadOutside });
    if (customHtmlBody !== undefined) keepOwnPage(database, workspaceId, bot.id, { html: customHtmlBody, title: customTitle }, hasReadOutside);
    else if (customTitle) showOwnPage(database, workspaceId, bot.id, customTitle);
    void database.backup.syncWithCloudD1(workspaceId);
    // A task may go on in a project that its owner has left.
    const url = appAddressOf(bot.id, workspaceId === workspaceOf(bot.id) ? "" : workspaceId);
    const before = this.#pages.get(url);
    const page = await this.#describe({ ...request, customHtmlBody, workspaceId });
    this.#pages.set(url, page);
    // What its owner is writing there stays: new data, and a page that the bot has written, reach an open app by themselves.
    if (customHtmlBody === undefined && page.body !== before?.body) sendWindowEvent("daravor-reload-bot-ui", url);
    if (openInDockedBrowser) sendWindowEvent("daravor-open-bot-app", { url, title: page.title, isAgentsStep: request.isAgentsStep });
    if (streamDirectors.includes(bot.id)) void writeOverlay();
    // Merely to open an app again, as each choice of a bot does, changes no file.
    const isChanged = customHtmlBody !== undefined || stateJson !== undefined;
    const filePath = isChanged ? await writePage({ workspaceId, botId: bot.id, htmlContent: buildAppCopy(page) }) : "";
    const shown = findOwnPage(database, workspaceId, bot.id)?.title;
    const otherPages = tellPages(database, workspaceId, bot.id).filter((other) => other !== shown);
    return { ok: true, url, filePath, otherPages, summary: `🖥️ Opened Right-Hand Docked Web App for **${titleOf(bot)}** (${filePath || "local workspace UI"}).` };
  }

  /** Shows what lies over a live stream, and gives OBS Studio a file of it. */
  async openObsLiveOverlayInBrowser(): Promise<OpenedWorkspaceUi> {
    const filePath = await writeOverlay();
    sendWindowEvent("daravor-open-bot-app", { url: overlayAddress, title: "📺 Stream overlay" });
    return {
      ok: true, url: overlayAddress, filePath, otherPages: [],
      summary: `📺 Opened Transparent 1080p OBS Browser Source Overlay (\`${overlayFile}\`) at \`${filePath || overlayAddress}\`. Add this file path as a Browser Source (1920x1080) in OBS Studio!`,
    };
  }
}

export const botWorkspaceAppBuilder = new BotWorkspaceAppBuilder();

async function findDesktopPrograms(): Promise<string[]> {
  const answer = await getShellBridge()?.desktopBridgeScanApps?.().catch(() => null);
  return (answer?.apps ?? []).filter(({ installed }) => installed).map(({ id }) => id);
}

/** In every project the same: OBS Studio keeps one path. */
function writeOverlay(): Promise<string> {
  return writePage({ workspaceId: "default", botId: "obs-live-overlay", htmlContent: buildObsLiveOverlayHtml(), fileNameOverride: overlayFile });
}

/** What the owner reads where he looks at the overlay in the studio: the news that it is there goes by too soon. */
function noteFor(filePath: string): string {
  const next = filePath
    ? `In OBS Studio, add a browser source of 1920 × 1080 with this local file:\n${filePath}`
    : "OBS Studio needs it as a file, which the studio can only write where its program runs on this computer.";
  return `This lies over your live stream. Your viewers see through it until something is shown; this note they never see.\n${next}`;
}

/** Gives the file's path; "" where there is no host, or it can't write. */
async function writePage(page: Parameters<BotOperations["botWorkspaceWriteUi"]>[0]): Promise<string> {
  if (page.htmlContent.length > longestFile) return "";
  const written = await getShellBridge()?.botWorkspaceWriteUi?.(page).catch(asFailure);
  return written?.ok ? written.filePath : "";
}

function titleOf({ icon, name }: BotRecord): string {
  return `${icon} ${name}`;
}
