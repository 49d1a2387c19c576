import { firstCharacters } from "#common/text/first-characters.ts";
import { saveSitePlaybookStore } from "#knowledge/playbooks/playbook-store.ts";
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
const longestSnippet = 180;

/** What was learned on this computer. */
export async function loadLocalLessons(): Promise<LocalLessonEntry[]> {
  try {
    const found = await getShellBridge()?.invoke("recall:fts5-search", { query: anyLesson, limit: mostShown });
    const hits = found?.hits ?? [];
    showToast(hits.length > 0
      ? `📚 Loaded ${hits.length} locally indexed lesson & recall entries from the local full-text store.`
      : "📚 No local learned lessons stored yet.");
    return hits.map(({ docId, title, snippet, body }) => ({ docId, title: title || docId, snippet: firstCharacters((snippet || body).replace(/\*\*|`/g, ""), longestSnippet) }));
  } catch {
    showToast("📚 Local SQLite FTS5 lesson store is empty.");
    return [];
  }
}

/** Forgets these lessons, and the learned ways through websites. Gives the lessons that are still there. */
export async function clearLocalLessons(entries: readonly LocalLessonEntry[]): Promise<LocalLessonEntry[]> {
  saveSitePlaybookStore(new Map());
  const left: LocalLessonEntry[] = [];
  for (const entry of entries) {
    const forgotten = await getShellBridge()?.invoke("recall:fts5-delete", { docId: entry.docId }).catch(() => undefined);
    if (!forgotten?.ok) left.push(entry);
  }
  if (left.length > 0) showToast(`${left.length} of the lessons could not be forgotten. Try again in a moment.`, { tone: "failed" });
  else showToast("🗑️ Cleared local learned browser playbooks & SQLite FTS5 lessons.");
  return left;
}
