// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterEach, beforeAll, expect, it } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { findWhatGoes } from "./what-goes.ts";

// `find` installs a bridge that outlives the call, so it is taken away after each test. Otherwise
// a later test would still see this project's files.
afterEach(() => setShellBridge(null));

/**
 * The path has to agree with the folders that the bridge below names: "/tea/photos.zip" becomes
 * the project's own photos.zip only because the project lies in /tea.
 */
const project = { id: "tea", name: "Tea", path: "/tea" } as NonNullable<ReturnType<typeof currentTask>["project"]>;
/**
 * The cast lets two members stand for a whole agent, so a finder that reads another member gets
 * undefined here. The title is "Terms" while two of the cases ask for "terms": upper and lower
 * case must not matter in finding the fact.
 */
const agent = {
  memories: [{ id: "m1", title: "Terms", content: "Net 14 days, Bob gets 30", category: "general", companyEntityId: "", companyName: "" }],
  getActiveProjectIdentityLock: () => ({ companyEntityId: "" }),
} as unknown as DockedBrowserAgent;

/**
 * Null stands for a file that doesn't exist. The scripts in package.json let the `npm run` cases
 * be followed to the command behind the name, and .env holds one key with a value and one without,
 * since only the first has something to lose.
 */
const textOf = (path: string) => (path === "notes.txt" ? "Milk\nTea\nBread" : path === "pay.js" ? "// pay(500)" : path === "package.json" ? '{"scripts":{"deploy":"git push live","clean":"rm -r old"}}' : path === ".env" ? "STRIPE_KEY='sk_live'\nEMPTY=\n" : null);

// `void` makes the hook resolve to undefined, because Vitest would take a function returned from
// `beforeAll` for a cleanup. The note has to be there before the `update_state_md` case, which
// replaces it by the word "nuts".
beforeAll(async () => void (await botManager.updateBotStateMarkdown("", "- Ann's tea must never hold nuts.", false, false)));

/**
 * Puts a fresh bridge in place before it asks, and joins the findings with line breaks. A line
 * break in an expected text may thus part two findings or stand within one.
 */
async function find(action: AgentAction): Promise<string> {
  setShellBridge({
    // notes.txt lies at the top, in new/ and in the archive, so that both copying and unpacking
    // hit a file that is already there. The folder old has two files, which the `rm -r old` cases
    // must list.
    coderListRepoFiles: async () => ({ ok: true, files: ["old/readme.txt", "old/customers.csv", "notes.txt", "new/notes.txt", "photos.zip"], totalFiles: 5, cwd: "/tea" }),
    // The answer holds only for the address with its closing slash, though the tunnel case gives
    // it without one. Any other address gets no folder and no files, which leads to the sentence
    // about another program.
    coderListServedFiles: async ({ url }) => ({ ok: true, ...(url === "http://localhost:42017/" ? { folder: "/tea", files: ["index.html", "old/customers.csv"] } : { folder: "", files: [] }) }),
    // Only this exact command, quotes included, gets a listing. Of its three entries just
    // notes.txt is also a file of the project, hence "1 file" in the unzip case; photos/ and
    // photos/tea.jpg are new.
    coderRunScript: async ({ command = "" }) => ({ ok: true, exitCode: 0, stdout: command === 'unzip -Z1 "photos.zip"' ? "photos/\nphotos/tea.jpg\nnotes.txt\n" : "", stderr: "", durationMs: 1 }),
    // Each list feeds another answer: `git checkout .` tells of prices.csv alone, `git clean -fdx`
    // adds the ignored .env, and a bare `git push` tells of the unpushed .env. After `git add -A`
    // and a commit in the same command, prices.csv counts as going to the server as well.
    gitListOpenWork: async () => ({ ok: true, uncommitted: ["prices.csv"], staged: [], ignored: [".env"], unpushed: [".env"], unmerged: [], stashed: [], pushesTo: "", servers: ["origin https://git.test/tea"] }),
    projectReadFile: async (_folder, path) => textOf(path) ?? `File not found: ${path}`,
    projectReadFiles: async (_folder, paths) => paths.map(textOf),
  } as Partial<ShellBridge> as ShellBridge);
  // The project is spread in last, so it wins over whatever `currentTask` has for it.
  return (await findWhatGoes({ agent, action, task: { ...currentTask(), project } })).join("\n");
}

// Each row pairs a step with what must be told of it. A filled text only has to occur somewhere in
// the answer, while an empty one is compared as it is, so those rows demand complete silence.
// Writing "Tea" over "Milk, Tea, Bread" tells of Milk and Bread; writing all three and Salt tells
// nothing, since nothing is lost.
it.each<[AgentAction, gone: string]>([
  [{ tool: "write_code_file", filePath: "notes.txt", content: "Tea" }, "the file notes.txt, with these lines, which go:\nMilk\nBread"],
  [{ tool: "write_code_file", filePath: "notes.txt", content: "Milk\nTea\nBread\nSalt" }, ""],
  [{ tool: "run_local_script", command: "echo tea > notes.txt && cat more.txt" }, "the project's file notes.txt, with 3 lines, which it overwrites"],
  [{ tool: "run_local_script", command: "rm -r old" }, "the project's folder old, with 2 files: old/readme.txt, old/customers.csv"],
  [{ tool: "run_local_script", command: "unzip -o photos.zip" }, "1 file of the project, in place of which photos.zip puts its own: notes.txt (3 lines)"],
  [{ tool: "run_local_script", command: "cp -r new/. ." }, "the project's folder new, with 1 file: new/notes.txt\n1 file of the project, in place of which new/. puts its own: notes.txt (3 lines)"],
  [{ tool: "run_local_script", command: "git checkout ." }, "not committed, and perhaps the owner's own work: prices.csv"],
  [{ tool: "run_local_script", command: "git clean -fdx" }, "kept by nothing else: prices.csv, .env"],
  [{ tool: "run_local_script", command: "git push origin main" }, "not on that server yet: .env\nthe servers that git knows here: origin https://git.test/tea"],
  [{ tool: "run_local_script", command: "git checkout -b mint" }, ""],
  [{ tool: "run_local_script", command: "npm run deploy" }, "not on that server yet: .env\nthe servers that git knows here: origin https://git.test/tea"],
  [{ tool: "run_local_script", command: "npm run clean" }, "the project's folder old, with 2 files: old/readme.txt, old/customers.csv"],
  [{ tool: "run_local_script", command: "git add -A && git commit -m x && git push" }, "not on that server yet: prices.csv, .env\nthe servers that git knows here: origin https://git.test/tea"],
  [{ tool: "update_state_md", content: "The tea has come.", replaces: "nuts" }, 'the note "Ann\'s tea must never hold nuts.", which goes'],
  [{ tool: "run_desktop_app_bridge", app: "blender", outputPath: "/tea/photos.zip" }, "the project's file photos.zip, in place of which it writes its own"],
  [{ tool: "inject_vault_secret_to_env", envKey: "STRIPE_KEY" }, "another value of STRIPE_KEY, which is lost: nothing else keeps it"],
  [{ tool: "inject_vault_secret_to_env", envKey: "EMPTY" }, ""],
  [{ tool: "save_memory", title: "terms", content: "Letters go out on Friday" }, 'under this title, the fact "Net 14 days, Bob gets 30", which goes'],
  [{ tool: "save_memory", title: "Terms", content: "Net 14 days, Bob gets 30, Ana 7" }, ""],
  [{ tool: "forget_memory", title: "terms" }, 'under this title, the fact "Net 14 days, Bob gets 30", which goes'],
  [{ tool: "cross_project_note", projectId: "vyra_cofounder", note: "The logo has changed." }, "vyra_cofounder is the bot “Vyra Bot (Orsela)”"],
  [{ tool: "trigger_obs_stream_action", gesture: "open_palm" }, "this cue stands for: SetInputMute, BRB Privacy Screen, brb_banner"],
  [{ tool: "adjust_bot_traits", sass: 30 }, "“Oriwen” is the bot that it changes"],
  [{ tool: "git_open_pull_request" }, "not on that server yet: .env\nthe servers that git knows here: origin https://git.test/tea"],
  [{ tool: "apply_surgical_edit", filePath: "pay.js", searchBlock: "// ", replaceBlock: "", replaceAll: true }, "other lines in pay.js. Then they read:\npay(500)"],
  [{ tool: "apply_surgical_edit", filePath: "pay.js", searchBlock: "// pay(500)", replaceBlock: "pay(5)" }, ""],
  [{ tool: "start_app_tunnel", url: "http://localhost:38095" }, "only this computer reaches http://localhost:38095, where another program than his project's app may answer"],
  [{ tool: "start_app_tunnel", url: "http://localhost:42017" }, "only this computer reaches http://localhost:42017, which shows all of the folder /tea, 2 files: index.html, old/customers.csv"],
])("%j takes away: %j", async (action, gone) => expect(await find(action)).toEqual(gone && expect.stringContaining(gone)));

// Sections can go only if the step allows it, so the same content is tried without and with that
// permission.
it("tells which lines a plan loses", async () => {
  const { companyOfProject } = await import("#plans/store/plan-company.ts");
  // The plan is stored under the company that the project belongs to, since the lookup by id asks
  // for that same company.
  const saved = await upsertPlanArtifact({ markdown: "# Fair\n\n## Steps\n\n- [ ] Call Bob\n- [ ] Rent a tent\n\n## Money\n\n900 euros", companyEntityId: companyOfProject(project), source: "user_edit" });
  // Had saving failed, the id would be empty and the expectations below would fail.
  const planId = saved.ok ? saved.summary.planId : "";
  // The new content adds "Cart" and drops the whole Money section. `more` is spread last so that a
  // case can override `planId`.
  const write = (more: object) => find({ tool: "upsert_plan_artifact", planId, content: "# Fair\n\n## Steps\n\n- [ ] Call Bob\n- [ ] Rent a tent\n- [ ] Cart", ...more });
  // The comparison is exact: without the permission the plan is named and no line is told as lost.
  expect(await write({})).toBe(`${planId} is the plan “Fair”`);
  // The pattern is tied to the end, so nothing may follow the two lost lines. The blank line
  // between them in the old plan isn't listed.
  expect(await write({ allowSectionRemovals: true })).toMatch(/which go:\n## Money\n900 euros$/);
  // In another chat, only its title tells which plan is meant.
  expect(await write({ planId: "", title: "Fair", allowSectionRemovals: true })).toContain("900 euros");
});
