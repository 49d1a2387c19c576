/*
 * Turns the word at the cursor into rows for the suggestion list. A slash word filters the fixed
 * commands; a mention gathers rows from the fixed entries, the skill packs and the repository's
 * files, in that order. The prefixes "skill" and "file" narrow it to one source. Fixed entries are
 * built anew on each call, because they show the current project and page.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { pageOnScreen } from "#agent/browser/tabs/page-on-screen.ts";
import { plainly } from "#common/text/plainly.ts";
import type { PillCategory } from "#conversation/session/context-pill.ts";
import { listDomainSkillPacks } from "#knowledge/skills/skill-packs.ts";
import { activeProject } from "../context/active-project.ts";
import type { ComposerSuggestion, ComposerToken } from "./composer-token.ts";
import { listRepoFilesCached } from "./repo-file-list.ts";
import { slashSuggestions } from "./slash-commands.ts";

const mostFiles = 8;
const mostFilesAtFirst = 6;
const mostSkillsBesideOthers = 3;

/** What the owner may mean by the word at the cursor, in the order of the list. */
export async function buildComposerSuggestions({ kind, query }: ComposerToken): Promise<ComposerSuggestion[]> {
  // The query is compared with lowercased text here and among the fixed mentions, so it has to
  // arrive in lower case.
  if (kind === "slash") return slashSuggestions.filter((row) => fitsCommand(row, query));
  const fixed = fixedMentions();
  // A bare "@" gives at most 4 + 3 + 6 = 13 rows, so that every source is in sight.
  if (!query) return [...fixed, ...skillMentions("").slice(0, mostSkillsBesideOthers), ...(await fileMentions("")).slice(0, mostFilesAtFirst)];
  // The colon is optional: "skill:sql" looks for "sql", and "skill" alone lists all packs.
  if (query.startsWith("skill")) return skillMentions(query.replace(/^skill:?/, ""));
  // Here the prefix goes only before a colon or at the end: "file:src" looks for "src" and "file"
  // for "", but "filename" stays whole, as it may be the start of a real name.
  if (query.startsWith("file")) return fileMentions(query.replace(/^file(?::|$)/, ""));
  // The line break between token and title keeps a match from running from one into the other.
  // "tab" finds the browser by its title, though its token lacks the word.
  const named = fixed.filter(({ token, title }) => `${token}\n${title}`.toLowerCase().includes(query));
  return [...named, ...skillMentions(query).slice(0, mostSkillsBesideOthers), ...(await fileMentions(query))];
}

function fitsCommand({ payload, title, subtitle }: ComposerSuggestion, query: string): boolean {
  // A word from the description finds a command too, not just the start of its name.
  return payload.startsWith(query) || `${title}\n${subtitle}`.toLowerCase().includes(query);
}

function fixedMentions(): ComposerSuggestion[] {
  const { url } = pageOnScreen(dockedBrowserAgent.getState());
  const { name, path } = activeProject();
  // A blank tab counts as no page. The subtitle shows the first 64 characters, while the payload
  // keeps the whole text.
  const page = url && url !== "about:blank" ? url : "No active webpage";
  return [
    mention("project", "project", {
      title: `@project — ${name || "Active Workspace"}`,
      subtitle: `Attach active workspace root (${path || "Current Repository"}) & git branch context`,
      badge: "📁 PROJECT",
      payload: path,
    }),
    mention("browser", "browser", {
      title: "@browser — Live Docked Browser Tab",
      subtitle: `Attach active browser URL & page context (${page.slice(0, 64)})`,
      badge: "🌐 TAB",
      payload: page,
    }),
    mention("xray", "xray", {
      title: "@xray — Clean-Room Spec, ERD & PE/.asar Report",
      subtitle: "Attach latest 🔬 X-Ray specification, Mermaid erDiagram & SQL/TS schemas",
      badge: "🔬 X-RAY",
      payload: "latest",
    }),
    mention("vesk", "mcp", {
      title: "@vesk — Local Vesk Static Analysis MCP Router",
      subtitle: "Attach ABI-safe Vesk v6.7.0 2-tool lazy router (SQLite, WASM, APK, PE, bundles)",
      badge: "🔌 MCP",
      payload: "vesk",
    }),
  ];
}

function skillMentions(query: string): ComposerSuggestion[] {
  return listDomainSkillPacks()
    .map(({ id, title, oneLineDescription }) => mention(`skill:${id}`, "skill", {
      title: `@skill:${id}`, subtitle: `${title} — ${oneLineDescription}`, badge: "📜 SKILL", payload: id,
    }))
    .filter(({ token, subtitle }) => plainly(`${token}\n${subtitle}`).includes(plainly(query)));
}

async function fileMentions(query: string): Promise<ComposerSuggestion[]> {
  // The limit of 8 goes along with the query; the shorter first list is cut from this result by
  // the caller.
  const files = await listRepoFilesCached(query, mostFiles);
  return files.map((path) => ({
    id: `mention:file:${path}`,
    kind: "mention",
    category: "file",
    token: `@${path}`,
    title: `@${path}`,
    subtitle: "Workspace file from .daravor/repo-graph.json",
    badge: "📄 FILE",
    payload: path,
  }));
}

function mention(
  name: string, category: PillCategory, texts: Pick<ComposerSuggestion, "title" | "subtitle" | "badge" | "payload">,
): ComposerSuggestion {
  return { id: `mention:${name}`, kind: "mention", category, token: `@${name}`, ...texts };
}
