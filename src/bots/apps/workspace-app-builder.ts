import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { openBotDatabase } from "../database/open-bot-database.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { appAddressOf, botIdInAddress, pageInAddress } from "./app-address.ts";
import { findOwnPage, keepOwnPage, showOwnPage, tellPages, withoutOwnPage } from "./own-page.ts";
import { buildAppPage, buildForeignPage } from "./page/page-skeleton.ts";
import { buildSpecializedBodyForBot } from "./templates/app-body.ts";
import { workspaceOf } from "./workspace-of.ts";

export interface BotWorkspaceUiRequest {
  bot: BotRecord;
  /** The active project's without one. */
  workspaceId?: string | undefined;
  /** Of the tab. By itself it shows the page of this title. */
  customTitle?: string | undefined;
  /** The page that the bot has written. It stays; one of another title takes its place on screen, and an empty one takes it away. */
  customHtmlBody?: string | undefined;
  /** What the app is to remember besides what it remembers already. */
  stateJson?: Readonly<Record<string, unknown>> | undefined;
  /** Only false keeps the page out of the docked browser. */
  openInDockedBrowser?: boolean | undefined;
  /** A model asks for it that has read something from outside. */
  hasReadOutside?: boolean | undefined;
}

export interface OpenedWorkspaceUi {
  ok: true;
  url: string;
  /** For the model and the owner. */
  summary: string;
  /** What else the app can show, for the model. */
  otherPages: string[];
}

interface BuiltPage {
  title: string;
  /** Of it, all that its bot or the studio has written: the rest is data. */
  body: string;
  html: string;
}

/** Builds the apps of bots: one page for each, from its record, what it keeps and what it has written itself. */
export class BotWorkspaceAppBuilder {
  readonly #pages = new Map<string, BuiltPage>();
  #findBot: (botId: string) => BotRecord | undefined = () => undefined;

  /** Without one, no address has a page. */
  registerBotLookup(findBot: (botId: string) => BotRecord | undefined): void {
    this.#findBot = findBot;
  }

  /** Null where nobody has the address. Forced, the page is built anew with what the bot keeps by now. */
  async getWorkspaceHtmlForUrl(url: string, isForced = false): Promise<string | null> {
    const built = this.#pages.get(url)?.html ?? null;
    if (built !== null && !isForced) return built;
    const foreign = pageInAddress(url);
    if (foreign !== null) return buildForeignPage(foreign);
    const bot = this.#findBot(botIdInAddress(url));
    if (!bot) return built;
    const page = await this.#build({ bot });
    this.#pages.set(url, page);
    return page.html;
  }

  async buildWorkspaceAppHtml(request: BotWorkspaceUiRequest): Promise<string> {
    return (await this.#build(request)).html;
  }

  async #build({ bot, workspaceId: wanted, customTitle, customHtmlBody, stateJson }: BotWorkspaceUiRequest): Promise<BuiltPage> {
    const workspaceId = workspaceOf(bot.id, wanted);
    const database = await openBotDatabase();
    const ownPage = findOwnPage(database, workspaceId, bot.id);
    const { uiState, collections, sharedCollections } = database.getBotSnapshotForUi(workspaceId, bot.id);
    const title = customTitle || ownPage?.title || titleOf(bot);
    const body = buildSpecializedBodyForBot(bot, customHtmlBody ?? ownPage?.html);
    const html = buildAppPage({
      title,
      body,
      data: {
        workspaceId,
        botId: bot.id,
        state: { ...uiState, ...stateJson, botId: bot.id, workspaceId, updatedAt: Date.now() },
        collections: withoutOwnPage(collections),
        sharedCollections,
      },
    });
    return { title, body, html };
  }

  async openOrUpdateBotWorkspaceUi(request: BotWorkspaceUiRequest): Promise<OpenedWorkspaceUi> {
    const { bot, customTitle = "", customHtmlBody, stateJson, openInDockedBrowser = true, hasReadOutside } = request;
    const workspaceId = workspaceOf(bot.id, request.workspaceId);
    const database = await openBotDatabase();
    if (stateJson) database.setState(workspaceId, bot.id, stateJson, { hasReadOutside });
    if (customHtmlBody !== undefined) keepOwnPage(database, workspaceId, bot.id, { html: customHtmlBody, title: customTitle }, hasReadOutside);
    else if (customTitle) showOwnPage(database, workspaceId, bot.id, customTitle);
    void database.backup.syncWithCloudD1(workspaceId);
    const url = appAddressOf(bot.id);
    const before = this.#pages.get(url);
    const page = await this.#build(request);
    this.#pages.set(url, page);
    // What its owner is writing there stays: new data, and a page that the bot has written, reach an open app by themselves.
    if (customHtmlBody === undefined && page.body !== before?.body) sendWindowEvent("daravor-reload-bot-ui", url);
    if (openInDockedBrowser) sendWindowEvent("daravor-open-bot-app", { url, title: page.title });
    return { ok: true, url, summary: `🖥️ Opened Right-Hand Docked Web App for **${titleOf(bot)}** (local workspace UI).`, otherPages: tellPages(database, workspaceId, bot.id).filter((title) => title !== findOwnPage(database, workspaceId, bot.id)?.title) };
  }
}

export const botWorkspaceAppBuilder = new BotWorkspaceAppBuilder();

function titleOf({ icon, name }: BotRecord): string {
  return `${icon} ${name}`;
}
