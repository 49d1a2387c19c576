// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { getExecutionMode } from "#conversation/limits/execution-mode.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { buildComposerSuggestions } from "./composer-suggestions.ts";
import { composerTokenAt } from "./composer-token.ts";
import { forgetRepoFiles } from "./repo-file-list.ts";
import { runSlashCommand } from "./slash-commands.ts";

const files = Array.from({ length: 12 }, (_, number) => `src/file-${number}.ts`);
/**
 * Stands in for the shell: it filters by a part of the path and then cuts to the limit. It names
 * "/tea" as its folder whatever it was asked for, so the folder has to be checked by the call and
 * not by the answer.
 */
const coderListRepoFiles = vi.fn<NonNullable<ShellBridge["coderListRepoFiles"]>>(async ({ query = "", limit }) => ({
  ok: true, cwd: "/tea", files: files.filter((file) => file.includes(query)).slice(0, limit), totalFiles: 12, rootHash: "0123456789abcdef", merkleMs: 7,
}));
/**
 * The cast lets a test give just the operations it is about; null takes the shell away.
 */
const useShell = (operations: Partial<ShellBridge> | null) => setShellBridge(operations as ShellBridge | null);

/**
 * With null no project is active. A later call within a test replaces the answer of an earlier
 * one.
 */
const openProject = (path: string | null) =>
  vi.spyOn(projectHub, "getActiveProject").mockReturnValue(path === null ? null : ({ name: path, path } as ProjectRecord));

beforeEach(() => {
  // The kept list belongs to the module and outlasts a test; left in place, it would change how
  // many calls are counted.
  forgetRepoFiles();
  useShell({ coderListRepoFiles });
  openProject("/tea");
});
afterEach(() => {
  // Forgets the counted calls but leaves the fake shell its answers.
  vi.clearAllMocks();
  useShell(null);
});

async function tokensFor(text: string): Promise<string[]> {
  // No cursor is given, so it stands at the end of the text.
  const token = composerTokenAt(text);
  return token ? (await buildComposerSuggestions(token)).map((row) => row.token) : [];
}

it("lists context and files for a mention, and asks for all files once in a while", async () => {
  const skills = await tokensFor("@skill");
  expect(skills).toContain("@skill:github_search");
  expect(await tokensFor("@skill:github")).toEqual(["@skill:github_search"]);
  // The order is part of what is checked: the fixed contexts, then three skills, then six files.
  expect(await tokensFor("@")).toEqual(["@project", "@browser", "@xray", "@vesk", ...skills.slice(0, 3), ...files.slice(0, 6).map((file) => `@${file}`)]);
  expect(await tokensFor("@file")).toEqual(files.slice(0, 8).map((file) => `@${file}`));
  // Four lists so far have cost one call. A query for files would have cost a call of its own, so
  // none of them sent one.
  expect(coderListRepoFiles).toHaveBeenCalledTimes(1);
  expect(await tokensFor("@file:file-11")).toEqual(["@src/file-11.ts"]);
  expect(await tokensFor("@TAB")).toEqual(["@browser"]);
  // The kept list is still fresh, so the next call is the one with the query. It fails, and
  // "file-3" is found among the kept paths instead.
  coderListRepoFiles.mockRejectedValueOnce(new Error("gone"));
  expect(await tokensFor("@file-3")).toEqual(["@src/file-3.ts"]);
  // The host would take the one that another window has opened.
  openProject("/coffee");
  await tokensFor("@file");
  // Another folder drops the kept list, so the whole list is asked for again, with the new folder
  // named in the call.
  expect(coderListRepoFiles).toHaveBeenLastCalledWith({ cwd: "/coffee", limit: 200 });
  openProject(null);
  // Without a folder there are no file rows, though the shell is still there.
  expect(await tokensFor("@file")).toEqual([]);
  useShell(null);
  // Rows that aren't files don't depend on the shell.
  expect(await tokensFor("@pro")).toEqual(["@project"]);
});

it("runs the commands here and says what came of it", async () => {
  const notice = async (name: string) => (await runSlashCommand(name)).noticeText;
  // Gathers what the dock is asked to show, in order, over the whole test.
  const opened: unknown[] = [];
  const compacted = vi.fn();
  const stops = [onWindowEvent("daravor-open-right-dock", (request) => opened.push(request)), onWindowEvent("daravor-compact-session-context", compacted)];

  expect(await notice("plan")).toMatch(/^🧭 Switched to Plan/);
  expect(getExecutionMode()).toBe("plan");
  await notice("act");
  expect(getExecutionMode()).toBe("act");
  expect(await notice("graph")).toBe("🕸️ Repo Graph synced (12 indexed files, Merkle 0123456789ab… in 7ms).");
  expect(await notice("checkpoint")).toMatch(/^⚠️ .*desktop shell/);
  // Neither the scan nor a checkpoint without its operation has opened the dock.
  expect(opened).toEqual([]);

  const checkpointCreate = vi.fn<NonNullable<ShellBridge["checkpointCreate"]>>();
  // Replaces the shell as a whole: listing files is gone, and the web scan is still missing, which
  // is why "inspect" below ends at opening its tab.
  useShell({ checkpointCreate });
  checkpointCreate.mockResolvedValueOnce({ ok: true, tag: "t", commitShort: "abc", currentBranch: "main" });
  expect(await notice("checkpoint")).toBe("⏪ Saved checkpoint t (abc) on branch main.");
  expect(checkpointCreate).toHaveBeenCalledWith({ cwd: "/tea", label: "slash-checkpoint" });
  // An empty error must give way to the general words.
  checkpointCreate.mockResolvedValueOnce({ ok: false, error: "" });
  expect(await notice("checkpoint")).toBe("⚠️ Checkpoint failed: Unable to snapshot git workspace.");
  // A rejected call is told like a refusal, with the message of its error.
  checkpointCreate.mockRejectedValueOnce(new Error("no host"));
  expect(await notice("checkpoint")).toBe("⚠️ Checkpoint failed: no host");
  expect(await notice("inspect")).toBe("🔬 Opened X-Ray Inspector tab.");
  // One saved and two failed checkpoints have each opened the dock.
  expect(opened).toEqual(["checkpoints", "checkpoints", "checkpoints", { tab: "xray", autoScanWeb: true }]);

  // A name that plain objects inherit must not be taken for a command; it ends at the fallback
  // like an unknown one.
  expect(await notice("constructor")).toMatch(/^🧠 Context compaction/);
  expect(compacted).toHaveBeenCalledOnce();
  stops.forEach((stop) => stop());
});
