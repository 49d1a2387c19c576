import type { RecipePack } from "#common/operations/recipe-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { exchangeAddress } from "../hive-address.ts";
import { takeInSystemPlaybooks } from "./take-in-system-playbooks.ts";

type Recipes = RecipePack["playbooks"];

let recall: Promise<Recipes | null> | null = null;

/**
 * Takes in what the exchange has told before, also while it is away. Null where this computer could keep it and has nothing yet
 * of this exchange: then all of it is needed once more.
 */
export function recallRecipes(): Promise<Recipes | null> {
  recall ??= readRecipes().finally(() => (recall = null));
  return recall;
}

async function readRecipes(): Promise<Recipes | null> {
  const read = getShellBridge()?.hiveGetOwnerLocalPlaybooks;
  if (!read) return [];
  const kept = await read().catch(() => null);
  if (!kept || kept.exchange !== exchangeAddress()) return null;
  await takeInSystemPlaybooks(kept.playbooks);
  return kept.playbooks;
}

/** Takes in what the exchange tells now, and keeps it with what it has told before. */
export async function takeInRecipes(delivered: unknown, known: Recipes): Promise<void> {
  const news = Array.isArray(delivered) ? delivered.filter(isRecipe) : [];
  const playbooks = [...new Map([...known, ...news].map((recipe) => [recipe.playbookId, recipe])).values()];
  await getShellBridge()?.hiveSyncBootstrapPackToDisk?.({ exchange: exchangeAddress(), playbooks }).catch(() => {});
  await takeInSystemPlaybooks(playbooks);
}

function isRecipe(entry: unknown): entry is Recipes[number] {
  return typeof entry === "object" && entry !== null && "playbookId" in entry && typeof entry.playbookId === "string";
}
