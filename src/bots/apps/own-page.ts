import { z } from "zod";
import type { BotWorkspaceDatabase } from "../database/bot-workspace-database.ts";
import { isOwnBody } from "./templates/app-body.ts";

const collectionName = "workspace_app";
const id = "page";

const ownPageSchema = z.object({ html: z.string(), title: z.string().catch("") });
/** The page that a bot has written for its app. */
export type OwnPage = z.infer<typeof ownPageSchema>;

/** Null where the bot has written none. */
export function findOwnPage(database: BotWorkspaceDatabase, workspaceId: string, botId: string): OwnPage | null {
  const [page] = database.listRecords(workspaceId, botId, collectionName, { filter: { id } });
  return ownPageSchema.safeParse(page).data ?? null;
}

/** Keeps the page for every time that the app is built anew. An empty one takes it away. */
export function keepOwnPage(database: BotWorkspaceDatabase, workspaceId: string, botId: string, page: OwnPage, hasReadOutside = false): void {
  if (isOwnBody(page.html)) database.upsertRecord(workspaceId, botId, collectionName, { id, ...page }, { hasReadOutside });
  else database.deleteRecord(workspaceId, botId, collectionName, id, { hasReadOutside });
}

/** The app's own data: its source is none of it. */
export function withoutOwnPage<Records>(collections: Readonly<Record<string, Records>>): Record<string, Records> {
  return Object.fromEntries(Object.entries(collections).filter(([name]) => name !== collectionName));
}
