import { z } from "zod";
import type { BotDbChangeEvent } from "../database/bot-db-messages.ts";
import type { BotWorkspaceDatabase } from "../database/bot-workspace-database.ts";
import { openBotDatabase } from "../database/open-bot-database.ts";
import { appAddressOf, botIdInAddress, workspaceInAddress } from "./app-address.ts";
import { isAppInFront } from "./open-apps.ts";
import { isOwnBody } from "./templates/app-body.ts";
import { workspaceOf } from "./workspace-of.ts";

/** Where its pages stand among what the bot keeps. */
const ownPageCollection = "workspace_app";
/** Of the page that the app shows. Others that the bot has written wait beside it, by their titles. */
const shownId = "page";

const ownPageSchema = z.object({ html: z.string(), title: z.string().catch("") });
/** The page that a bot has written for its app. */
export type OwnPage = z.infer<typeof ownPageSchema>;

/** Null where the bot has written none. */
export function findOwnPage(database: BotWorkspaceDatabase, workspaceId: string, botId: string): OwnPage | null {
  const [page] = database.listRecords(workspaceId, botId, ownPageCollection, { filter: { id: shownId } });
  return ownPageSchema.safeParse(page).data ?? null;
}

/** The titles of the pages that the app can show instead. */
export function listOtherPages(database: BotWorkspaceDatabase, workspaceId: string, botId: string): string[] {
  return database.listRecords(workspaceId, botId, ownPageCollection).flatMap((page) => (page["id"] !== shownId && ownPageSchema.safeParse(page).data?.title) || []);
}

/**
 * What a model is told of the pages, the shown one first. A title that was chosen after reading from outside could be an order to later
 * chats, so it counts only where it is too short for one.
 */
export function tellPages(database: BotWorkspaceDatabase, workspaceId: string, botId: string): string[] {
  const entries = database.findEntries(workspaceId, botId, ownPageCollection);
  const shown = entries.filter(({ id }) => id === shownId);
  return [...new Set([...shown, ...entries])].flatMap(({ record, hasReadOutside }) => {
    const title = ownPageSchema.safeParse(record).data?.title ?? "";
    return title && (!hasReadOutside || /^\S{1,15}(?: \S{1,15}){0,2}$/.test(title)) ? [title] : [];
  });
}

/** The page that the bot of an app has written for it; "" for none. */
export async function findAppSource(url: string): Promise<string> {
  const botId = botIdInAddress(url);
  return (botId && findOwnPage(await openBotDatabase(), workspaceOf(botId, workspaceInAddress(url)), botId)?.html) || "";
}

/**
 * Where the page of this title is. Outside of projects, the owner has made some that he still asks for in one; there, a new one
 * takes its place only where he has it on screen.
 */
export function findPlaceOfPage(database: BotWorkspaceDatabase, workspaceId: string, botId: string, title: string, isNew: boolean): string {
  const isIn = (place: string) => database.listRecords(place, botId, ownPageCollection).some((page) => idOf(ownPageSchema.safeParse(page).data?.title ?? "") === idOf(title));
  const isOutside = title !== "" && !isIn(workspaceId) && isIn("default") && (!isNew || isAppInFront(appAddressOf(botId, "default")));
  return isOutside ? "default" : workspaceId;
}

/** Keeps the page for every time that the app is built anew. An empty one takes it away, and one of another title puts it aside. */
export function keepOwnPage(database: BotWorkspaceDatabase, workspaceId: string, botId: string, page: OwnPage, hasReadOutside = false): void {
  const keep = (id: string, kept: OwnPage) => database.upsertRecord(workspaceId, botId, ownPageCollection, { id, ...kept }, { hasReadOutside });
  const remove = (id: string) => database.deleteRecord(workspaceId, botId, ownPageCollection, id, { hasReadOutside });
  if (!isOwnBody(page.html)) {
    remove(shownId);
    return;
  }
  const before = findOwnPage(database, workspaceId, botId);
  const title = titleFor(page, before);
  if (before?.title && idOf(before.title) !== idOf(title)) keep(idOf(before.title), before);
  keep(shownId, { html: page.html, title });
  remove(idOf(title));
}

/** The page that would be gone once `keepOwnPage` has kept this one; null for none. */
export function findReplacedPage(database: BotWorkspaceDatabase, workspaceId: string, botId: string, page: OwnPage): OwnPage | null {
  const shown = findOwnPage(database, workspaceId, botId);
  const title = titleFor(page, shown);
  if (!isOwnBody(page.html) || !shown?.title || idOf(shown.title) === idOf(title)) return shown;
  const [aside] = database.listRecords(workspaceId, botId, ownPageCollection, { filter: { id: idOf(title) } });
  return ownPageSchema.safeParse(aside).data ?? null;
}

export function isSameTitle(one: string, other: string): boolean {
  return idOf(one) === idOf(other);
}

function titleFor(page: OwnPage, before: OwnPage | null): string {
  return page.title || headingIn(page.html) || before?.title || "";
}

/** Shows one that was put aside. */
export function showOwnPage(database: BotWorkspaceDatabase, workspaceId: string, botId: string, title: string): void {
  const [entry] = database.findEntries(workspaceId, botId, ownPageCollection, { filter: { id: idOf(title) } });
  const { data: page } = ownPageSchema.safeParse(entry?.record);
  if (page) keepOwnPage(database, workspaceId, botId, page, entry?.hasReadOutside);
}

function headingIn(html: string): string {
  return /<(?:title|h[1-3])\b[^>]*>([^<]{1,80})</i.exec(html)?.[1]?.trim() ?? "";
}

function idOf(title: string): string {
  return `page_${title.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "_").slice(0, 80)}`;
}

/** Whether another page is to be shown, or the same one anew. */
export function changesShownPage(change: BotDbChangeEvent): boolean {
  const isShown = "record" in change ? change.record["id"] === shownId : "recordId" in change && change.recordId === shownId;
  return isShown && isOfPages(change);
}

export function isOfPages(change: BotDbChangeEvent): boolean {
  return "collectionName" in change && change.collectionName === ownPageCollection;
}

/** The app's own data: its source is none of it. */
export function withoutOwnPage<Records>(collections: Readonly<Record<string, Records>>): Record<string, Records> {
  return Object.fromEntries(Object.entries(collections).filter(([name]) => name !== ownPageCollection));
}
