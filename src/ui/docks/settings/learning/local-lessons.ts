/*
 * Reads and deletes the lessons in the full-text store, which it reaches through the shell bridge.
 * Loading and forgetting both search with `findLessons`, tell the outcome in a toast, and turn a
 * failed search into a list that can be shown. Without a bridge a search finds nothing, so there
 * is nothing to delete either.
 */
import { firstCharacters } from "#common/text/first-characters.ts";
import { forgetWebsites } from "#knowledge/forget-learned.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { showToast } from "../../../kit/overlays/show-toast.ts";

export interface LocalLessonEntry {
  docId: string;
  title: string;
  snippet: string;
}

/** One of these words stands in each lesson. */
const anyLesson = "lesson OR fix OR error OR route OR checklist";
const mostShown = 40;
/**
 * The size of one round of deleting, not a limit on how many are forgotten.
 */
const mostAtOnce = 200;
const longestSnippet = 180;

/** What was learned on this computer. */
export async function loadLocalLessons(): Promise<LocalLessonEntry[]> {
  try {
    const entries = await findLessons(mostShown);
    showToast(entries.length > 0
      ? `📚 Loaded ${entries.length} locally indexed lesson & recall entries from the local full-text store.`
      : "📚 No local learned lessons stored yet.");
    return entries;
  } catch {
    showToast("The lessons can't be read now. Try again in a moment.", { tone: "failed" });
    return [];
  }
}

/** Forgets all lessons, also those that aren't shown, and all that is known of websites. Gives the lessons that are still there. */
export async function forgetAllLearned(): Promise<LocalLessonEntry[]> {
  forgetWebsites();
  // Null means that a search failed and the number left is unknown, hence "Some" in the toast.
  const left = await forgetLessons().catch(() => null);
  if (!left || left.length > 0) showToast(`${left?.length ?? "Some"} of the lessons could not be forgotten. Try again in a moment.`, { tone: "failed" });
  else showToast("🗑️ Cleared local learned browser playbooks & SQLite FTS5 lessons.");
  // With the number unknown, one more search tries to find what to show.
  return left ?? findLessons(mostShown).catch(() => []);
}

async function forgetLessons(): Promise<LocalLessonEntry[]> {
  // Searches again after each round, because one search gives no more than `mostAtOnce`.
  for (;;) {
    const entries = await findLessons(mostAtOnce);
    if (entries.length === 0) return [];
    const left: LocalLessonEntry[] = [];
    for (const entry of entries) {
      // A missing bridge, a rejected call and a refusal all count as not forgotten, and the rest
      // of the round still goes on.
      const forgotten = await getShellBridge()?.invoke("recall:fts5-delete", { docId: entry.docId }).catch(() => undefined);
      if (!forgotten?.ok) left.push(entry);
    }
    // Has to stop here: the next search would find the same lessons again, and the loop might
    // never end.
    if (left.length > 0) return left;
  }
}

async function findLessons(limit: number): Promise<LocalLessonEntry[]> {
  const found = await getShellBridge()?.invoke("recall:fts5-search", { query: anyLesson, limit });
  // Bold marks and backticks go before the cut, so they don't use up the 180 characters. A lesson
  // without a title goes by its id.
  return (found?.hits ?? []).map(({ docId, title, snippet, body }) =>
    ({ docId, title: title || docId, snippet: firstCharacters((snippet || body).replace(/\*\*|`/g, ""), longestSnippet) }));
}
