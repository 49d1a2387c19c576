import { meantByName } from "#common/text/meant-by-name.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { listHomeEntities } from "#devices/smart/home-assistant.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { homeOrderIn, namedAtHome } from "./home-guard.ts";

/** What the scenes change that a step names, as the home itself tells it: "Good night" may lock the door, and "I'm back" open it. */
export async function findSetAtHome(action: AgentAction): Promise<string[]> {
  const named = namedAtHome(action).map((one) => one.toLowerCase());
  if (homeOrderIn(action).domain !== "scene" && !named.some((one) => one.startsWith("scene."))) return [];
  const scenes = (await listHomeEntities("scene", loadSettings())) ?? [];
  const meant = named.flatMap((one) => (one === "all" ? scenes : [...scenes.filter(({ id }) => id === one), ...meantByName(scenes, one)]));
  return [...new Set(meant.flatMap(({ sets }) => sets))];
}
