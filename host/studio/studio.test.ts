/*
 * Tests the studio's operations on a real git repository in a temporary folder, with a database in
 * memory. Most steps go through the operation families as a page would call them, while direct
 * writes to the disk play the part of the owner, a kill or a damaged file. Every test gets a new
 * project with a.md and b.md, already opened so that the studio finds it by its cwd. Where a
 * package registry's answer matters, fetch is replaced for the length of the scan.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ChangeStore } from "../checkpoints/change-store.ts";
import { CompilerChecks } from "../coder/checks/compiler-gate.ts";
import { runGit } from "../coder/run-git.ts";
import { dataNoticeFamily } from "../data/data-notice.ts";
import { openDatabase } from "../data/database.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { projectFileFamily } from "../projects/project-file-family.ts";
import { projectCheckFamily } from "./project-check-family.ts";
import { readFilesState, scanFolderForSecrets } from "./scan-secrets.ts";
import { SidekickContext } from "./sidekick-context.ts";
import { compareTexts } from "./side-by-side.ts";
import { studioFamily } from "./studio-family.ts";

let home: string;
let cwd: string;
let data: { path: string; database: ReturnType<typeof openDatabase>["database"] };
const checks = new CompilerChecks();
/**
 * Each call builds the family anew, which also finishes interrupted acceptances. Calling it a
 * second time within a test therefore stands for a restart.
 */
const openStudio = () =>
  studioFamily(data, { checks, sidekick: new SidekickContext() })({} as PageWindow) as Required<ReturnType<ReturnType<typeof studioFamily>>>;

beforeEach(async () => {
  // The temporary folder may be reached through a link, as on macOS. Resolving it first keeps
  // these paths equal to those that other code has resolved.
  home = realpathSync(mkdtempSync(join(tmpdir(), "daravor-studio-")));
  cwd = join(home, "projects", "shop");
  mkdirSync(cwd, { recursive: true });
  writeFileSync(join(cwd, "a.md"), "one\n");
  writeFileSync(join(cwd, "b.md"), "two\n");
  // Listing by git, checkpoints and the check of the ignored staging folder all need a repository.
  await runGit(cwd, ["init", "--quiet"]);
  data = { path: home, database: openDatabase(":memory:").database };
  await projectFileFamily(data)().projectsOpenFolder({ path: cwd });
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

const read = (file: string) => readFileSync(join(cwd, file), "utf8");
const accept = { approvalMode: "ask", humanApproved: false };

test("staged files replace the project's together, or not at all when one has changed since", async () => {
  const studio = openStudio();
  await studio.studioStageFile({ cwd, relPath: "a.md", proposedContent: "ONE\n" });
  // Splitting leaves an empty last line on both sides, which stays equal. What remains is "two"
  // against "TWO" and "more": two additions and one deletion.
  const staged = await studio.studioStageFile({ cwd, relPath: "b.md", proposedContent: "TWO\nmore\n" });
  expect(staged).toMatchObject({ ok: true, entry: { status: "modified", additions: 2, deletions: 1, requiresHumanGate: false } });
  writeFileSync(join(cwd, "b.md"), "newer\n");
  expect(await studio.studioAcceptStaged({ cwd, ...accept })).toMatchObject({ ok: false, error: expect.stringContaining("b.md changed on disk") });
  // Staging again with the old base hash doesn't make the proposal current: the hash still isn't
  // that of "newer", so the next acceptance is refused as well.
  await studio.studioStageFile({ cwd, relPath: "b.md", proposedContent: "TWO\n", baseDiskSha256: staged.ok ? staged.entry.baseDiskSha256 : null });
  expect(await studio.studioAcceptStaged({ cwd, ...accept })).toMatchObject({ ok: false });
  // a.md could have been written, but it stays as it was because b.md in the same selection was
  // overtaken.
  expect([read("a.md"), read("b.md")]).toEqual(["one\n", "newer\n"]);

  // With a.md alone selected, the overtaken b.md no longer stands in the way.
  expect(await studio.studioAcceptStaged({ cwd, relPaths: ["a.md"], ...accept })).toMatchObject({ ok: true, appliedFiles: ["a.md"], checkpointTag: expect.any(String) });
  expect(read("a.md")).toBe("ONE\n");
  const changes = new ChangeStore(cwd);
  const [accepted] = await changes.list();
  expect(accepted).toMatchObject({ title: "Waiting changes", files: ["a.md"] });
  // Turning back touches the accepted file and leaves the owner's newer b.md alone.
  await changes.turnBack(accepted?.request ?? "");
  expect([read("a.md"), read("b.md")]).toEqual(["one\n", "newer\n"]);
  expect(await studio.studioListStaged({ cwd })).toMatchObject({ entries: [{ relPath: "b.md" }] });
  expect(await studio.studioRejectStaged({ cwd })).toEqual({ ok: true, removed: ["b.md"] });
  expect(await runGit(cwd, ["status", "--porcelain"])).not.toContain(".daravor");
});

test("a file that makes programs run waits for the owner", async () => {
  const studio = openStudio();
  await studio.studioStageFile({ cwd, relPath: "package.json", proposedContent: "{}" });
  expect(await studio.studioAcceptStaged({ cwd, ...accept })).toMatchObject({ pausedForHumanGate: ["package.json"] });
  // The pause comes before any writing, so the file doesn't exist yet.
  expect(existsSync(join(cwd, "package.json"))).toBe(false);
  // The paused entry is still on the stage; the approval is all that is new in this call.
  expect(await studio.studioAcceptStaged({ cwd, ...accept, humanApproved: true })).toMatchObject({ ok: true });
  // A path that leads out of the project comes back as ok: false and isn't thrown at the caller.
  expect(await studio.studioStageFile({ cwd, relPath: "../x", proposedContent: "" })).toMatchObject({ ok: false });
});

test("what a kill interrupts is finished with the next start, but not over newer work", async () => {
  const studio = openStudio();
  for (const relPath of ["a.md", "b.md"]) await studio.studioStageFile({ cwd, relPath, proposedContent: "new\n" });
  const entries = await studio.studioListStaged({ cwd });
  const files = (entries.ok ? entries.entries : []).map(({ relPath, baseDiskSha256 }) => ({ relPath, baseDiskSha256, content: "new\n" }));
  // Written by hand, this is the state right after accept has saved its journal and before it has
  // changed a file.
  writeFileSync(join(cwd, ".daravor/staging/accepting.json"), JSON.stringify({ planId: "default_plan", files }));
  // Takes b.md away from its base hash, while a.md still has it.
  writeFileSync(join(cwd, "b.md"), "the owner's\n");
  // The new studio finishes the journal while it is being built. Both entries are gone afterwards,
  // including that of b.md, whose text was not written.
  expect(await openStudio().studioListStaged({ cwd })).toMatchObject({ entries: [] });
  expect([read("a.md"), read("b.md")]).toEqual(["new\n", "the owner's\n"]);
});

test("a damaged list of staged files is kept, and the owner hears of it", async () => {
  const studio = openStudio();
  const tell = vi.fn();
  const { dataNoticeLoad } = dataNoticeFamily(home, { tell })();
  await studio.studioStageFile({ cwd, relPath: "a.md", proposedContent: "new\n" });
  const place = join(cwd, ".daravor/staging");
  // Cut off in the middle of a key, so that JSON.parse fails on it.
  writeFileSync(join(place, "plan-default_plan.json"), '[{"relPath":"a.md","pl');
  expect(await studio.studioListStaged({ cwd })).toMatchObject({ entries: [] });
  // Staging saves a new index under the usual name. The damaged one must survive that, which is
  // why it is looked for under another name below.
  await studio.studioStageFile({ cwd, relPath: "b.md", proposedContent: "new\n" });
  const [kept = ""] = readdirSync(place).filter((name) => name.includes(".damaged-"));
  expect(readFileSync(join(place, kept), "utf8")).toContain('"a.md"');
  expect(await dataNoticeLoad()).toContain(kept);
  // The list is read several times here, but the damaged file is set aside by the first read, so
  // the owner is told once.
  expect(tell).toHaveBeenCalledOnce();
});

test("a project with a broken build, a leaked key or a look-alike package may not go live", async () => {
  const { "ide:pre-deploy-launchpad-run": check, studioSecurityScanWorkspace: scan } = projectCheckFamily(data, { programs: new RunningPrograms(join(home, "programs")), checks })({} as PageWindow);
  // Put together at run time, so the full key doesn't stand in this source.
  const key = `ghp_${"a1".repeat(12)}`;
  writeFileSync(join(cwd, "app.js"), `const key = "${key}";`);
  writeFileSync(join(cwd, ".env"), `GITHUB_TOKEN=${key}`);
  // The build fails because missing.js doesn't exist yet, and "expresss" is one letter away from a
  // well-known package. "our-own-thing" resembles none.
  writeFileSync(join(cwd, "package.json"), JSON.stringify({ scripts: { build: "node missing.js" }, dependencies: { expresss: "^4.0.0", react: "^19.0.0", "our-own-thing": "^1.0.0" } }));
  const request = { workspaceRoot: cwd, consoleErrorsCount: 0, createRollbackTag: false, skipTscForFastAudit: false };
  const failed = (await check?.(request))?.checks.filter(({ passed }) => !passed) ?? [];
  expect(failed.map(({ id }) => id)).toEqual(["build_ready", "security_shield", "slopsquatting"]);
  expect(failed[0]?.detail).toMatch(/"npm run build" fails\. [^]*Cannot find module/);
  expect(failed[1]?.detail).toContain("3 critical");
  expect(failed[2]?.detail).toContain('"express"');

  const found = await scan?.({ cwd });
  // Dismisses by mark where a finding has one, and otherwise by id.
  const dismissed = (found?.ok ? found.findings : []).map(({ mark, id }) => mark ?? id);
  // The key moves from the first line to the second, and its dismissal has to hold all the same.
  writeFileSync(join(cwd, "app.js"), `// Moved\nconst key = "${key}";`);
  // An empty script runs without an error, which mends the build.
  writeFileSync(join(cwd, "missing.js"), "");
  const again = await check?.({ ...request, consoleErrorsCount: null, dismissed });
  // Filters by severity, not by `passed`, so warnings appear too. package.json is unchanged and
  // keeps its finding, and live_console is listed now that the count of console errors is null
  // instead of 0.
  expect(again?.checks.filter(({ severity }) => severity !== "pass").map(({ id }) => id)).toEqual(["slopsquatting", "live_console"]);
});

test("an environment file that still waits for its keys gives none away", async () => {
  // Three kinds of placeholder: "your" followed by an underscore, "changeme", and "your" in the
  // middle of a value that starts like a key.
  writeFileSync(join(cwd, ".env"), "OPENAI_API_KEY=your_api_key_here\nDB_PASSWORD=changeme\nTOKEN=sk-your-key\n");
  expect(await scanFolderForSecrets(cwd)).toEqual([]);
  // Starts with a dollar sign but goes on in small letters, so it is no reference to a variable
  // and counts as a real password. The placeholder beside it doesn't excuse the file.
  writeFileSync(join(cwd, ".env"), "OPENAI_API_KEY=your_api_key_here\nDB_PASSWORD=$unny_oolong\n");
  expect(await scanFolderForSecrets(cwd)).toMatchObject([{ source: ".env" }]);
});

test("a version that was checked stays the same while the studio writes beside the app", async () => {
  const state = () => readFilesState(cwd);
  const checked = await state();
  // Nothing has been staged here, so this folder has no .gitignore and git would list the plan. It
  // stays out of the hash because of its path alone.
  mkdirSync(join(cwd, ".daravor", "plans"), { recursive: true });
  writeFileSync(join(cwd, ".daravor", "plans", "next.md"), "# Next");
  writeFileSync(join(cwd, "DIRECTOR_REPORT.md"), "# Report");
  expect(await state()).toBe(checked);
  // Eight bytes instead of four: the size differs, so the test doesn't depend on how finely the
  // disk keeps times.
  writeFileSync(join(cwd, "a.md"), "another\n");
  expect(await state()).not.toBe(checked);
});

test("packages of the project itself, or of the owner's registry, are nobody else's", async () => {
  const { "ide:slopsquatting-scan": scan } = projectCheckFamily(data, { programs: new RunningPrograms(join(home, "programs")), checks })({} as PageWindow);
  // Any package that is looked up counts as unknown to the registry. The other three must be
  // recognised without that answer.
  const registry = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(null, { status: 404 }));
  mkdirSync(join(cwd, "packages/ui"), { recursive: true });
  // Makes "tea-buttons" a package of the project itself, though it is no dependency that the
  // public registry knows.
  writeFileSync(join(cwd, "packages/ui/package.json"), '{ "name": "tea-buttons" }');
  writeFileSync(join(cwd, ".npmrc"), "@tea:registry=https://npm.tea.test/");
  writeFileSync(join(cwd, "package.json"), JSON.stringify({ dependencies: { "tea-buttons": "*", "@tea/icons": "^1.0.0", "made-up-by-a-model": "next", "own-fork": "ana/own-fork" } }));
  const report = await scan?.({ workspaceRoot: cwd, checkOnlineRegistry: true });
  // Restored ahead of the expectation, so that a failure there doesn't leave fetch replaced for
  // later tests.
  registry.mockRestore();
  expect(report?.findings.map(({ packageName }) => packageName)).toEqual(["made-up-by-a-model"]);
});

test("a package that was kept up for years is no trap, whatever its name is like", async () => {
  const { "ide:slopsquatting-scan": scan } = projectCheckFamily(data, { programs: new RunningPrograms(join(home, "programs")), checks })({} as PageWindow);
  // sweetalert gets five versions up to 2.0.0. Other names get three early ones, beside the
  // entries "created" and "modified", which are no versions. The dates are all the same, so the
  // histories differ in their versions alone.
  const registry = vi.spyOn(globalThis, "fetch").mockImplementation(async (address) =>
    Response.json({ time: Object.fromEntries((String(address).endsWith("/sweetalert") ? ["1.0.0", "1.0.1", "1.1.0", "1.1.1", "2.0.0"] : ["created", "modified", "0.0.1", "0.0.4", "0.0.5"]).map((version) => [version, "2015-02-11"])) }));
  writeFileSync(join(cwd, "package.json"), JSON.stringify({ dependencies: { sweetalert: "^2.0.0", expresss: "^1.0.0", "@pixi/color": "^7.0.0" } }));
  const report = await scan?.({ workspaceRoot: cwd, checkOnlineRegistry: true });
  registry.mockRestore();
  expect(report?.findings.map(({ packageName }) => packageName)).toEqual(["expresss"]);
});

test("changed lines stand beside each other, and the same ones stay in line", () => {
  // One removed line meets two added ones: b stands beside x, y gets an empty left side, and c is
  // in line again.
  expect(compareTexts("a\nb\nc", "a\nx\ny\nc").sideBySide.map(({ leftText, rightText }) => [leftText, rightText])).toEqual([["a", "a"], ["b", "x"], ["", "y"], ["c", "c"]]);
  // An empty text has no lines at all, so there is no deletion, and the empty side has null for
  // its line number.
  expect(compareTexts("", "a")).toMatchObject({ additions: 1, deletions: 0, sideBySide: [{ leftType: "empty", leftLine: null }] });
});

test("what the owner looks at in one project isn't told with another's, in whichever window he does", () => {
  const sidekick = new SidekickContext();
  sidekick.update({ projectPath: "/tea", securityShield: "a key in cart.ts", activeEngine: "cursor" });
  sidekick.update({ projectPath: "/coffee", securityShield: "nothing" });
  // Names one field again: that one is replaced, and the field left out keeps its value from the
  // first update.
  sidekick.update({ projectPath: "/tea", activeEngine: "vscode" });
  expect(sidekick.read((folder) => folder === "/tea")).toEqual({ securityShield: "a key in cart.ts", activeEngine: "vscode" });
});
