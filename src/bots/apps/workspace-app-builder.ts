import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { openBotDatabase } from "../database/open-bot-database.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { appAddressOf, botIdInAddress, pageInAddress } from "./app-address.ts";
import { findOwnPage, keepOwnPage, withoutOwnPage } from "./own-page.ts";
import { buildAppPage, buildForeignPage } from "./page/page-skeleton.ts";
import { buildSpecializedBodyForBot } from "./templates/app-body.ts";
import { workspaceOf } from "./workspace-of.ts";

export interface BotWorkspaceUiRequest {
  bot: BotRecord;
  /** The active project's without one. */
  workspaceId?: string | undefined;
  /** Of the tab. */
  customTitle?: string | undefined;
  /** The page that the bot has written. It stays until the bot writes another; an empty one takes it away. */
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
}

/** Builds the apps of bots: one page for each, from its record, what it keeps and what it has written itself. */
export class BotWorkspaceAppBuilder {
  readonly #htmlByUrl = new Map<string, string>();
  #findBot: (botId: string) => BotRecord | undefined = () => undefined;

  /** Without one, no address has a page. */
  registerBotLookup(findBot: (botId: string) => BotRecord | undefined): void {
    this.#findBot = findBot;
  }

  /** Null where nobody has the address. Forced, the page is built anew with what the bot keeps by now. */
  async getWorkspaceHtmlForUrl(url: string, isForced = false): Promise<string | null> {
    const built = this.#htmlByUrl.get(url) ?? null;
    if (built !== null && !isForced) return built;
    const foreign = pageInAddress(url);
    if (foreign !== null) return buildForeignPage(foreign);
    const bot = this.#findBot(botIdInAddress(url));
    if (!bot) return built;
    const html = await this.buildWorkspaceAppHtml({ bot });
    this.#htmlByUrl.set(url, html);
    return html;
  }

  async buildWorkspaceAppHtml({ bot, workspaceId: wanted, customTitle, customHtmlBody, stateJson }: BotWorkspaceUiRequest): Promise<string> {
    const workspaceId = workspaceOf(bot.id, wanted);
    const database = await openBotDatabase();
    const ownPage = findOwnPage(database, workspaceId, bot.id);
    const { uiState, collections, sharedCollections } = database.getBotSnapshotForUi(workspaceId, bot.id);
    return buildAppPage({
      title: customTitle || ownPage?.title || titleOf(bot),
      body: buildSpecializedBodyForBot(bot, customHtmlBody ?? ownPage?.html),
      data: {
        workspaceId,
        botId: bot.id,
        state: { ...uiState, ...stateJson, botId: bot.id, workspaceId, updatedAt: Date.now() },
        collections: withoutOwnPage(collections),
        sharedCollections,
      },
    });
  }

  async openOrUpdateBotWorkspaceUi(request: BotWorkspaceUiRequest): Promise<OpenedWorkspaceUi> {
    const { bot, customTitle = "", customHtmlBody, stateJson, openInDockedBrowser = true, hasReadOutside } = request;
    const workspaceId = workspaceOf(bot.id, request.workspaceId);
    const database = await openBotDatabase();
    if (stateJson) database.setState(workspaceId, bot.id, stateJson, { hasReadOutside });
    if (customHtmlBody !== undefined) keepOwnPage(database, workspaceId, bot.id, { html: customHtmlBody, title: customTitle }, hasReadOutside);
    const url = appAddressOf(bot.id);
    this.#htmlByUrl.set(url, await this.buildWorkspaceAppHtml(request));
    sendWindowEvent("daravor-reload-bot-ui", url);
    const title = customTitle || findOwnPage(database, workspaceId, bot.id)?.title || titleOf(bot);
    if (openInDockedBrowser) sendWindowEvent("daravor-open-bot-app", { url, title });
    return { ok: true, url, summary: `🖥️ Opened Right-Hand Docked Web App for **${titleOf(bot)}** (local workspace UI).` };
  }
}

export const botWorkspaceAppBuilder = new BotWorkspaceAppBuilder();

function titleOf({ icon, name }: BotRecord): string {
  return `${icon} ${name}`;
}
