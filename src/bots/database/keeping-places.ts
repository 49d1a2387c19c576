import { withoutOwnPage } from "../apps/own-page.ts";
import { workspaceOf } from "../apps/workspace-of.ts";
import { sharedBotId } from "#common/bots/bot-database.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { BotWorkspaceDatabase } from "./bot-workspace-database.ts";

export interface KeepingPlace {
  workspaceId: string;
  botId: string;
  /** What sets it apart from the bot's own, for the model. */
  note: string;
}

/** Where a bot finds records: its own ones, those that all bots share, and what was kept while no project was open, or in the only project that it has worked for. */
export function placesOfBot(database: BotWorkspaceDatabase, botId: string, projectId?: string): [KeepingPlace, ...KeepingPlace[]] {
  const workspaceId = workspaceOf(botId, projectId ?? "default");
  const own = { workspaceId, botId, note: "" };
  const shared = { workspaceId, botId: sharedBotId, note: ", shared by all bots" };
  if (workspaceId === "default") return [own, shared, ...onlyProjectOf(database, botId)];
  const outside = [own, shared].map((place) => ({ ...place, workspaceId: "default", note: `${place.note}, kept outside of this project` }));
  return [own, shared, ...outside];
}

/** Of several, nobody could tell which company is meant. */
function onlyProjectOf(database: BotWorkspaceDatabase, botId: string): KeepingPlace[] {
  const places = projectHub.getState().projects.map(({ id, name }) => ({ workspaceId: id, botId, note: `, kept in the project ${JSON.stringify(name)}` }));
  const kept = places.filter((place) => collectionsIn(database, place).length > 0);
  return kept.length === 1 ? kept : [];
}

export function collectionsIn(database: BotWorkspaceDatabase, { workspaceId, botId }: KeepingPlace): string[] {
  const { collections } = database.getBotSnapshotForUi(workspaceId, botId);
  return Object.keys(withoutOwnPage(collections));
}

/** What an app remembers, with the lists that it keeps as text in its `localStorage`. */
export function rememberedState({ localStorage, ...state }: Readonly<Record<string, unknown>>): Record<string, unknown> {
  const items = Object.entries(localStorage ?? {}).map(([name, text]) => [name, parsed(text)] as const);
  return { ...state, ...(items.length > 0 && { localStorage: Object.fromEntries(items) }) };
}

function parsed(text: unknown): unknown {
  try {
    return JSON.parse(String(text));
  } catch {
    return text;
  }
}
