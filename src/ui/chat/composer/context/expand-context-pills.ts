import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { pageOnScreen, readOwnersPage } from "#agent/browser/tabs/page-on-screen.ts";
import { outsideTag } from "#common/guards/outside-data.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { withAttachedContext } from "#conversation/reply/pill-block.ts";
import { noteOutsideWords, wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import type { ContextPill, PillCategory } from "#conversation/session/context-pill.ts";
import { listDomainSkillPacks } from "#knowledge/skills/skill-packs.ts";
import { readDocument } from "#platform/documents/read-document.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { activeProject } from "./active-project.ts";
import { describeXRayReport } from "./describe-xray-report.ts";

const longestPageText = 1800;
const openingTag = new RegExp(`^<(${outsideTag}\\w+)`, "gm");
/** The message waits for it: whatever doesn't answer by then stays away. */
const pillPatienceMs = 5000;

/** Each gives its block, the first line of which begins with "[@"; "" for none. */
const expansions: Record<PillCategory, (pill: ContextPill) => Promise<string>> = {
  project: describeProject,
  browser: describePage,
  file: describeFile,
  xray: describeXRay,
  mcp: describeAnalysisServer,
  diagnostics: async ({ value }) => value.trim(),
  skill: describeSkill,
};

/** What goes behind the text of a message to this chat: the context as it stands now. "" without any. */
export async function expandContextPills(pills: readonly ContextPill[], sessionId: string): Promise<string> {
  const blocks: string[] = [];
  const { url } = pageOnScreen(dockedBrowserAgent.getState());
  // All look at once: a moment later the owner may have turned to a chat of another company.
  const found = await Promise.all(pills.map((pill) => expansions[pill.category](pill).catch(() => "")));
  for (const [index, pill] of pills.entries()) {
    const block = found[index];
    if (!block) continue;
    blocks.push(keepTogether(block.trimEnd()));
    noteOutsideWords(sessionId, pill.category === "browser" ? url : pill.token, block);
  }
  return withAttachedContext("", blocks.join("\n\n"));
}

/** What a page or file says must not begin a block of its own. */
function keepTogether(block: string): string {
  return block.replace(/\n(?:[^\S\n]*\n)+(?=\s*\[@)/g, "\n");
}

async function describeProject(): Promise<string> {
  const { name, path } = activeProject();
  const line = `[@project Context]: ${name || "Workspace"} (${path || "cwd"})`;
  const git = path ? await answerOf(getShellBridge()?.checkpointList?.({ cwd: path })) : undefined;
  if (!git?.ok) return line;
  const { currentBranch, dirtyTrackedCount, checkpoints } = git;
  return `${line} | Branch: ${currentBranch} | Dirty Tracked Files: ${dirtyTrackedCount} | Latest Checkpoint: ${checkpoints[0]?.tag ?? "none"}`;
}

async function describePage(): Promise<string> {
  const { title, url } = pageOnScreen(dockedBrowserAgent.getState());
  const line = `[@browser Context]: Title="${title}" URL="${url || "about:blank"}"`;
  if (!url || url === "about:blank") return line;
  const own = await readOwnersPage(dockedBrowserAgent);
  if (own !== null) return own ? `${line}\n${asOutsideData(firstCharacters(own, longestPageText), url)}` : line;
  // Else it leaves out what the agent has read before, perhaps for another chat.
  dockedBrowserAgent.forgetVisibleText();
  const page = await answerOf(dockedBrowserAgent.readPageSnapshot());
  return page ? `${line}\n${closeOutsideData(firstCharacters(page, longestPageText))}` : line;
}

/** The cut may take away the tag that ends the page's own words: then those of the owner would count as the page's. */
function closeOutsideData(text: string): string {
  const opened = [...text.matchAll(openingTag)].at(-1)?.[1];
  return opened && !text.includes(`</${opened}>`) ? `${text}\n</${opened}>` : text;
}

async function describeFile({ value }: ContextPill): Promise<string> {
  const line = `[@file Referenced: \`${value}\`]`;
  const { path: cwd } = activeProject();
  const words = cwd && (await answerOf(readDocument(`${cwd}/${value}`)));
  if (words) return `${line}\n${words}`;
  const file = cwd ? await answerOf(getShellBridge()?.coderQueryRepoGraph?.({ cwd, targetFilePath: value })) : undefined;
  return file?.ok && file.compactContextBlock ? `${line}\n${file.compactContextBlock}` : line;
}

async function describeSkill({ value }: ContextPill): Promise<string> {
  const skill = listDomainSkillPacks().find(({ id }) => id === value);
  if (!skill) return "";
  const { id, title, allowedDomains, instructionsMarkdown } = skill;
  return `[@skill:${id} — ${title}]:\nAllowed Domains: ${allowedDomains.join(", ")}\n${instructionsMarkdown}`;
}

async function describeXRay(): Promise<string> {
  const rawText = describeXRayReport(await within(getShellBridge()?.xrayGetLatestReport?.()));
  const found = rawText
    ? asOutsideData(rawText, "inspected app")
    : "No X-Ray scan captured yet — run /inspect or click Scan in 🔬 X-Ray.";
  return `[@xray Architecture & Schema Context]:\n${found}`;
}

function asOutsideData(rawText: string, sourceLabel: string): string {
  return wrapUntrustedExternalData({ rawText, sourceLabel, sessionId: "", recordTaint: false }).wrappedText;
}

async function describeAnalysisServer(): Promise<string> {
  const answer = await within(getShellBridge()?.mcpGetStatus?.({ server: "vesk" }));
  const status = answer?.ok ? answer : undefined;
  const state = status?.connected
    ? `Active PID ${status.pid}, ${status.safeStaticTools} safe static tools`
    : "On-demand ABI-safe stdio";
  return `[@vesk Local Static Analysis MCP Bridge]: Server=vesk (${state}) | Mode=${status?.xrayMode ?? "clean_room_spec"}`
    + " | Hard-Denied=[frida, gdb, rizin_debug, cutter, live adb] | Use 2-Tool Lazy Router: mcp_search_tools & mcp_call_tool.";
}

/** Undefined for what fails or takes too long. */
function answerOf<Answer>(work: Promise<Answer> | undefined): Promise<Answer | undefined> {
  return within(work).catch(() => undefined);
}

function within<Answer>(work: Promise<Answer> | undefined): Promise<Answer | undefined> {
  const tooLate = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error("No answer in time.")), pillPatienceMs);
  });
  return Promise.race([work, tooLate]);
}
