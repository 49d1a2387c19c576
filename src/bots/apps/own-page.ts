import { z } from "zod";
import type { BotWorkspaceDatabase } from "../database/bot-workspace-database.ts";
import { openBotDatabase } from "../database/open-bot-database.ts";
import { botIdInAddress, workspaceInAddress } from "./app-address.ts";
import { isOwnBody } from "./templates/app-body.ts";
import { workspaceOf } from "./workspace-of.ts";

/** Where it stands among what the bot keeps. */
export const ownPageCollection = "workspace_app";
const id = "page";

const ownPageSchema = z.object({ html: z.string(), title: z.string().catch("") });
/** The page that a bot has written for its app. */
export type OwnPage = z.infer<typeof ownPageSchema>;

/** Null where the bot has written none. */
export function findOwnPage(database: BotWorkspaceDatabase, workspaceId: string, botId: string): OwnPage | null {
  const [page] = database.listRecords(workspaceId, botId, ownPageCollection, { filter: { id } });
  return ownPageSchema.safeParse(page).data ?? null;
}

/** The page that the bot of an app has written for it; "" for none. */
export async function findAppSource(url: string): Promise<string> {
  const botId = botIdInAddress(url);
  return (botId && findOwnPage(await openBotDatabase(), workspaceOf(botId, workspaceInAddress(url)), botId)?.html) || "";
}

/** Keeps the page for every time that the app is built anew. An empty one takes it away. */
export function keepOwnPage(database: BotWorkspaceDatabase, workspaceId: string, botId: string, page: OwnPage, hasReadOutside = false): void {
  if (isOwnBody(page.html)) database.upsertRecord(workspaceId, botId, ownPageCollection, { id, ...page }, { hasReadOutside });
  else database.deleteRecord(workspaceId, botId, ownPageCollection, id, { hasReadOutside });
}

/** The app's own data: its source is none of it. */
export function withoutOwnPage<Records>(collections: Readonly<Record<string, Records>>): Record<string, Records> {
  return Object.fromEntries(Object.entries(collections).filter(([name]) => name !== ownPageCollection));
}
