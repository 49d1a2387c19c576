/*
 * Runs worktrees, merges, assignments and rewinds against a real git repository and a real
 * database, from providing a folder to removing it. Before each test a small shop project is
 * copied into place and its map read; the helpers then send requests through the same family of
 * operations that a window gets. Much of what is checked is what must not change: the owner's
 * unsaved and staged work, HEAD, other sections' files and commits that nothing else leads to.
 * Tests therefore compare git's own output before and after, besides the answers.
 */
import { randomUUID } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { beforeEach, expect, it, vi } from "vitest";
import type { SectionWorktree } from "#common/operations/section-operations.ts";
import { copyProject } from "../../tests/world/projects/copy-project.ts";
import { data, git, prepareEmptyProject, project, write } from "../../tests/world/projects/empty-project.ts";
import { AppMaps } from "../atlas/app-maps.ts";
import { SectionAssignments } from "../atlas/assignments/section-assignments.ts";
import { ChangeStore } from "../checkpoints/change-store.ts";
import { checkpointFamily } from "../checkpoints/checkpoint-family.ts";
import { WholeChanges } from "../checkpoints/whole-changes.ts";
import { CompilerChecks } from "../coder/checks/compiler-gate.ts";
import { coderFamily } from "../coder/coder-family.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { SectionWorktrees } from "./section-worktrees.ts";
import { worktreeFamily } from "./worktree-family.ts";

prepareEmptyProject();

const cartPage = "src/pages/CartPage.tsx";
const products = "src/pages/Products.tsx";
let worktrees: SectionWorktrees;
let maps: AppMaps;
let programs: RunningPrograms;
/**
 * Gives an empty id for a title that the map doesn't have. It looks in the map read before the
 * test, so sections that a test changes later have to be looked up anew.
 */
let idOf: (title: string) => string;

// The function that it returns is run by Vitest after the test. It ends the compiler and the
// programs, which would otherwise outlive the test that started them.
beforeEach(async () => {
  copyProject("router-shop", project, [".env"]);
  git("config", "user.name", "Owner");
  git("config", "user.email", "owner@tea.test");
  write({ ".env": "KEY=1" });
  maps = new AppMaps();
  programs = new RunningPrograms(join(data.path, "running"));
  const checks = new CompilerChecks();
  worktrees = new SectionWorktrees({ data, changes: new WholeChanges(data.path), checks, programs, maps });
  const { index } = await maps.read(project);
  idOf = (title) => index.sections.find((section) => section.title === title)?.id ?? "";
  return async () => {
    await checks.close();
    await programs.close();
  };
});

/**
 * Each call builds a new registry over the same database. A test that changes the `projects` table
 * by SQL is thus never answered by a registry from before the change. The worktrees and maps are
 * shared between calls.
 */
function operations() {
  const registry = new ProjectRegistry(data.database, data.path);
  const family = worktreeFamily(worktrees, registry, { changes: new WholeChanges(data.path), trials: join(data.path, "worktrees"), maps });
  return family({} as PageWindow) as Required<ReturnType<typeof family>>;
}

/**
 * The route sent along is deliberately a false one: the tests expect `/cart` in the answer, so the
 * route has to come from the app's map. A refusal is thrown here, which lets tests use
 * `rejects.toThrow`. The bot's name serves as its id too.
 */
async function provide(title: string, botName = "Ada", cwd = project): Promise<SectionWorktree> {
  const made = await operations().provisionSectionWorktree({ cwd, botId: botName, botName, sectionId: idOf(title), sectionRoute: "../..", gpuTarget: "gpu_0" });
  if (!made.ok) throw new Error(made.error);
  return made.worktree;
}

const textOf = (file: string, folder = project) => readFileSync(join(folder, file), "utf8");
/**
 * Replaces the first match and commits nothing. Where `from` doesn't occur, the file is written
 * back as it was, without an error, and a later merge would find nothing changed.
 */
const change = (folder: string, file: string, from: string, to: string) => writeFileSync(join(folder, file), textOf(file, folder).replace(from, to));
/**
 * Unconfirmed unless a test says otherwise, so that questions to the owner show up as answers.
 */
const merge = (worktree: SectionWorktree, humanConfirmed = false) => operations().verifyAndMergeWorktree({ cwd: project, worktreeId: worktree.id, humanConfirmed });

it("two places of an app are worked on side by side: one merges, the other conflicts and changes nothing", async () => {
  // Both begin at the same commit, before either has merged. That is what lets the second one
  // conflict later.
  const [cart, other] = [await provide("Cart"), await provide("Cart", "Bob")];
  expect(cart).toMatchObject({ branchName: "section/cart", sectionRoute: "/cart", status: "active" });
  expect(textOf(".env", cart.path)).toBe("KEY=1");
  const { coderRunScript, coderListRepoFiles } = coderFamily(data, programs)({ onClosed() {} } as unknown as PageWindow);
  expect(await coderRunScript?.({ cwd: cart.path, command: "pwd" })).toMatchObject({ stdout: `${cart.path}\n` });

  // In a linked worktree `.git` is a file and not a folder, so leaving out folders of that name
  // wouldn't be enough to keep it off the list.
  const listed = await coderListRepoFiles?.({ cwd: cart.path });
  expect(listed?.ok && [listed.files.includes(cartPage), listed.files.includes(".git")]).toEqual([true, false]);

  // A repository from elsewhere can name programs that put versions together.
  git("config", "merge.strange.driver", `touch ${data.path}/has-run`);
  // Ties the driver to the very kind of file that is merged below. Had git used it, `has-run`
  // would exist at the end.
  writeFileSync(join(project, ".git/info/attributes"), "*.tsx merge=strange\n");
  // Both bots change the same heading, one to "Cart of today" and the other to "Basket". Whichever
  // merges second meets a line that is no longer what it started from.
  change(cart.path, cartPage, "Your cart", "Cart of today");
  change(other.path, cartPage, "Your cart", "Basket");
  // The owner's own work, which no merge may touch.
  write({ [products]: `${textOf(products)}// half\n`, "notes.txt": "mine" });
  // One file is staged and the other merely changed, so that the index is checked as well as the
  // files.
  git("add", "notes.txt");
  expect(await merge(cart)).toEqual({ ok: true, isTypeChecked: true });
  expect(textOf(cartPage)).toContain("Cart of today");
  // `A ` is still staged and ` M` still unstaged, just as before the merge. The cart page isn't
  // listed, because the merge has committed it.
  expect(git("status", "--porcelain")).toBe(`A  notes.txt\n M ${products}\n`);
  const changes = new ChangeStore(project);
  const merged = (await changes.list())[0];
  expect(merged).toMatchObject({ title: "Merged work on “Cart”", files: [cartPage] });
  // The first turn takes the merge back and leaves the owner's half line in the other page. The
  // second turn, below, brings the merge in again, which the checks after the conflict rely on.
  await changes.turnBack(merged?.request ?? "");
  expect([textOf(cartPage).includes("Your cart"), textOf(products).includes("half")]).toEqual([true, true]);
  await changes.turnBack(merged?.request ?? "");
  // The newest comes first: Bob's is still active, Ada's is merged.
  expect(await operations().listSectionWorktrees({ cwd: project })).toMatchObject({ worktrees: [{ status: "active" }, { status: "merged" }] });

  const before = git("rev-parse", "HEAD");
  expect(await merge(other)).toMatchObject({ ok: false, conflictingFiles: [cartPage] });
  expect([git("rev-parse", "HEAD"), textOf(cartPage).includes("Cart of today"), existsSync(join(data.path, "has-run"))]).toEqual([before, true, false]);

  // Bob's work was never merged. Its folder and branch go, but its content has to stay reachable
  // as a checkpoint.
  await operations().removeSectionWorktree({ cwd: project, worktreeId: other.id });
  expect([existsSync(other.path), git("branch", "--list", other.branchName)]).toEqual([false, ""]);
  const { checkpointList, checkpointDiff } = checkpointFamily(data)();
  const kept = await checkpointList({ cwd: project });
  expect(kept).toMatchObject({ ok: true, checkpoints: [{ label: "Unmerged work on Cart" }] });
  const diff = await checkpointDiff({ cwd: project, tag: kept.ok ? (kept.checkpoints[0]?.tag ?? "") : "" });
  // The patch leads from the checkpoint to the project of today, so a line that just the
  // checkpoint has bears a minus.
  expect(diff.ok && diff.files.find(({ filePath }) => filePath === cartPage)?.patch).toContain("-      <h1>Basket</h1>");
});

it("merges nothing that harms the project, and asks the owner about what goes beyond the section", async () => {
  const cart = await provide("Cart");
  expect(await merge(cart)).toMatchObject({ ok: false, error: "Nothing has been changed in the worktree yet." });
  // Three changes for three reasons to ask: a shared component, the project's package file and a
  // deleted page. The page is named twice in the answer, as a file that others use and as one that
  // goes.
  change(cart.path, "src/components/Button.tsx", "className", "title=\"go\" className");
  change(cart.path, "package.json", "1.0.0", "1.0.1");
  rmSync(join(cart.path, "src/pages/About.tsx"));
  const asked = await merge(cart);
  expect(asked).toMatchObject({
    requiresHumanConfirmation: true,
    humanGateReason: "It changes files that other sections use: src/components/Button.tsx, src/pages/About.tsx. It deletes: src/pages/About.tsx. It changes what the project depends on: package.json.",
  });
  // The router still names the page.
  const refused = await merge(cart, true);
  // The owner's yes answers the question but doesn't replace the check of types: with the page
  // gone, the router's import leads nowhere.
  expect(refused).toMatchObject({ ok: false, error: expect.stringMatching(/new type error.*src\/router\.tsx:7.*About/) as string });
  git("-C", cart.path, "checkout", "--quiet", "main", "--", "src/pages/About.tsx");

  // Now the owner has unsaved work in a file that the merge would change too. In the first test
  // the unsaved work lay in other files, and the merge could go ahead.
  write({ "src/components/Button.tsx": "half of it" });
  // `package.json` is part of the same merge and has no unsaved work. Comparing it shows that a
  // refused merge isn't applied in part.
  const before = [git("status", "--porcelain"), git("rev-parse", "HEAD"), textOf("package.json")];
  expect(await merge(cart, true)).toMatchObject({ ok: false, error: expect.stringContaining("unsaved work in src/components/Button.tsx") as string });
  expect([git("status", "--porcelain"), git("rev-parse", "HEAD"), textOf("package.json")]).toEqual(before);
  // Drops the owner's half-done edit. The same worktree then merges, so the refusals before have
  // not used it up.
  git("checkout", "--", ".");
  expect(await merge(cart, true)).toEqual({ ok: true, isTypeChecked: true });
  expect(git("status", "--porcelain")).toBe("");
});

it("merges nothing while the project is on no branch, where it would be gone with the next checkout", async () => {
  const cart = await provide("Cart");
  change(cart.path, cartPage, "Your cart", "Cart of today");
  // A commit made on a detached HEAD belongs to no branch, and after the next checkout no branch
  // would lead to it.
  git("checkout", "--quiet", "--detach");
  expect(await merge(cart)).toMatchObject({ ok: false, error: expect.stringContaining("on no branch") as string });
  git("checkout", "--quiet", "main");
  expect(await merge(cart)).toMatchObject({ ok: true });
});

it("merges no secrets that a worktree was only lent, even if its bot has staged or committed all that stands there", async () => {
  // This file is neither tracked nor ignored, as the `??` at the end shows. Git's ignore rules
  // therefore don't keep it out when the bot adds everything.
  write({ "shop.env": "KEY=1" });
  const cart = await provide("Cart");
  change(cart.path, cartPage, "Your cart", "Cart of today");
  git("-C", cart.path, "add", "--all");
  // Once committed, the file is in the branch's history, and merging that branch would carry it
  // into the project's. The merge has to refuse here.
  git("-C", cart.path, "commit", "--quiet", "-m", "all");
  expect(await merge(cart)).toMatchObject({ ok: false, error: expect.stringContaining("hold shop.env") as string });
  // A soft reset takes back the commit and leaves its content staged. `shop.env` is still in the
  // worktree's index, so the merge itself must leave it out.
  git("-C", cart.path, "reset", "--quiet", "--soft", "HEAD~1");
  expect(await merge(cart)).toMatchObject({ ok: true });
  // `--all` looks through the commits of all refs, checkpoints and branches included. None may
  // touch the file, which still stands untracked in the project.
  expect([git("log", "--all", "--format=%s", "--", "shop.env"), git("status", "--porcelain")]).toEqual(["", "?? shop.env\n"]);
});

// Both cases make the folder a poor witness: at the older commit it shows no trace of the work,
// and removed it shows nothing. The branch itself has to be asked whether it leads to commits of
// its own.
it.each<[string, (folder: string) => void]>([
  ["is at an older commit", (folder) => git("-C", folder, "checkout", "--quiet", "--detach", "HEAD~1")],
  ["was removed by hand", (folder) => rmSync(folder, { recursive: true })],
])("commits that only a worktree's branch leads to stay with it where its folder %s", async (_, leave) => {
  const { id, path, branchName } = await provide("Cart");
  change(path, cartPage, "Your cart", "Cart of today");
  git("-C", path, "commit", "--quiet", "--all", "-m", "work");
  leave(path);
  expect(await operations().removeSectionWorktree({ cwd: project, worktreeId: id })).toEqual({ ok: true });
  // The branch outlives its worktree here, unlike in the first test, where the unmerged work was
  // kept as a checkpoint and the branch deleted.
  expect(git("show", `${branchName}:${cartPage}`)).toContain("Cart of today");
});

it("a bot whose folder somebody has removed gets another one", async () => {
  const { path } = await provide("Cart");
  // The record stays in the database while its folder is gone. Providing must notice this and not
  // hand out the old path.
  rmSync(path, { recursive: true });
  expect(existsSync((await provide("Cart")).path)).toBe(true);
  // `toMatchObject` wants arrays of equal length, so this also proves that the old record hasn't
  // stayed beside the new one.
  expect(await operations().listSectionWorktrees({ cwd: project })).toMatchObject({ worktrees: [{ status: "active" }] });
});

it("a project that was moved still has its worktrees, and what they lead to", async () => {
  const { id, path } = await provide("Cart");
  change(path, cartPage, "Your cart", "Cart of today");
  const moved = join(data.path, "moved tea");
  renameSync(project, moved);
  // Tells the registry about the new place. The worktree's record still names the old one, and so
  // does the link that git keeps in the worktree's folder.
  data.database.run("UPDATE projects SET path = ?", [moved]);
  // Listing calls `takeAlong` before it reads, so the worktree appears under the project's new
  // path with its own id and path unchanged.
  expect(await operations().listSectionWorktrees({ cwd: moved })).toMatchObject({ worktrees: [{ id, path, status: "active" }] });
  expect(await operations().verifyAndMergeWorktree({ cwd: moved, worktreeId: id, humanConfirmed: false })).toMatchObject({ ok: true });
  expect(textOf(cartPage, moved)).toContain("Cart of today");
});

it("a start of the studio removes what a kill has left, and no worktree, whatever its project is called", async () => {
  // The name begins like those that `inTrialFolder` gives its folders. Such a beginning alone must
  // not make something a leftover.
  const moved = join(data.path, "trial-shop");
  renameSync(project, moved);
  data.database.run("UPDATE projects SET path = ?", [moved]);
  const { path } = await provide("Cart", "Ada", moved);
  // Two kinds of leftovers: the folder of a trial that was cut off, and one named like a worktree
  // that no record knows.
  const left = [`trial-${randomUUID()}`, `${basename(path)}-gone`].map((name) => join(data.path, "worktrees", name));
  for (const folder of left) mkdirSync(folder);
  await worktrees.tidyUp();
  // It asks repeatedly, so the folders may also disappear after `tidyUp` has returned.
  await vi.waitFor(() => expect(left.filter(existsSync)).toEqual([]));
  expect(existsSync(join(path, cartPage))).toBe(true);
});

it("no branch begins without work that its section needs", async () => {
  // The shared component has changes that are in no commit. A branch starts from a commit, so the
  // section would be worked on without them.
  write({ "src/components/Button.tsx": "half of it" });
  await expect(provide("Cart")).rejects.toThrow("Spine-First gate: other sections use src/components/Button.tsx too");
  // Deletes the branch that HEAD points to, which leaves the repository as if nothing had ever
  // been committed.
  git("update-ref", "-d", "HEAD");
  await expect(provide("Cart")).rejects.toThrow("The project has no commit yet");
  await expect(provide("None")).rejects.toThrow();
  // The one line is the project's own folder: a refused request leaves no half-made worktree
  // behind.
  expect(git("worktree", "list").trim().split("\n")).toHaveLength(1);
});

it("a second bot gets a folder of its own while the first one's section is unfinished", async () => {
  const assignments = new SectionAssignments({ database: data.database, maps, worktrees });
  // As in `provide`, the route is a false one, and the answer has to bear the map's.
  const drop = (botName: string, title: string) => assignments.assign(project, { botId: botName, botName, section: { sectionId: idOf(title), route: "/../.." } });
  expect(await drop("Ada", "Cart")).toMatchObject({ parallelWorktreeTriggered: false, assignment: { sectionTitle: "Cart", route: "/cart", worktreeEnabled: false } });
  expect(await drop("Bob", "Products")).toMatchObject({ parallelWorktreeTriggered: true, assignment: { worktreeBranch: "section/products" } });
  // Cart passes from Ada to Bob. A section has one assignment at a time, so Ada drops out of the
  // list.
  await drop("Bob", "Cart");
  expect(assignments.list(project).map(({ botName, sectionTitle }) => [botName, sectionTitle])).toEqual([["Bob", "Cart"], ["Bob", "Products"]]);
  const haveOwnFolder = () => assignments.list(project).map(({ worktreeEnabled }) => worktreeEnabled);
  expect(haveOwnFolder()).toEqual([false, true]);
  // The worktrees are removed without telling the assignments. These must still stop claiming a
  // folder of their own, so the answer has to follow the worktrees that exist.
  for (const { id } of worktrees.list(project)) await worktrees.remove(project, id);
  expect(haveOwnFolder()).toEqual([false, false]);
  await expect(assignments.assign(project, { botId: "b", botName: "b", section: { sectionId: "../etc" } })).rejects.toThrow("no section");
  const told: string[] = [];
  assignments.onChange((changed) => told.push(changed));
  assignments.removeBot("Bob");
  // Bob had two assignments in this project, yet the listener hears of the project once.
  expect([assignments.list(project), told]).toEqual([[], [project]]);
});

it("one section goes back to an older state, and every other file stays byte for byte", async () => {
  const shared = "src/components/Button.tsx";
  // Renames a component of the section, so that the older commit has a file that today's lacks and
  // the other way round. The rewind must then recreate one and remove the other, besides restoring
  // the page.
  write({ [cartPage]: textOf(cartPage).replace("./CartTotal", "./CartSum").replaceAll("CartTotal", "CartSum"), "src/pages/CartSum.tsx": textOf("src/pages/CartTotal.tsx").replace("CartTotal", "CartSum") });
  rmSync(join(project, "src/pages/CartTotal.tsx"));
  write({ [shared]: `${textOf(shared)}// newer\n`, [products]: `${textOf(products)}// newer\n` });
  git("add", ".");
  git("commit", "--quiet", "-m", "newer");
  // On top of the committed newer line, another section's page gets an unsaved one. Both have to
  // survive the rewind.
  write({ [products]: `${textOf(products)}// half\n` });
  const others = [textOf(products), textOf(shared), git("rev-parse", "HEAD")];

  // The request claims another section's page as its own and names no shared files. The preview
  // below leaves that page out and marks the button as shared, as the host's map has it.
  const request = { cwd: project, sectionSlug: "cart", targetRef: "HEAD~1", sectionFiles: [products], sharedSpineFiles: [], allOtherSectionFiles: [] };
  const preview = await operations().atlasPreviewSurgicalRewind(request);
  expect(preview).toMatchObject({ ok: true, targetRef: "HEAD~1" });
  expect(preview.ok && preview.changes.map(({ filePath, change: kind, isShared }) => [filePath, kind, isShared]).toSorted()).toEqual([
    [shared, "restored", true], [cartPage, "restored", false], ["src/pages/CartSum.tsx", "removed", false], ["src/pages/CartTotal.tsx", "recreated", false],
  ].toSorted());
  const rewind = { ...request, sectionTitle: "Cart", includeSharedFiles: false, confirmSharedFiles: false, runTscGate: true };
  // Shared files were asked for but not confirmed, so nothing is rewound.
  expect(await operations().atlasExecuteSurgicalRewind({ ...rewind, includeSharedFiles: true })).toMatchObject({ ok: false });
  // Handed to git as it stands, this would be read as an option. It has to count as the name of a
  // commit that doesn't exist.
  expect(await operations().atlasExecuteSurgicalRewind({ ...rewind, targetRef: "--help" })).toMatchObject({ ok: false, error: 'The project has no commit, tag or checkpoint "--help".' });

  const done = await operations().atlasExecuteSurgicalRewind(rewind);
  expect(done).toMatchObject({ ok: true, isTypeChecked: true });
  // HEAD is compared too: a rewind changes files and moves no branch.
  expect([textOf(products), textOf(shared), git("rev-parse", "HEAD")]).toEqual(others);
  expect([textOf(cartPage) === git("show", `HEAD~1:${cartPage}`), existsSync(join(project, "src/pages/CartSum.tsx"))]).toEqual([true, false]);

  // The rewind has left a tag of the state before it. Seen from there the cart page differs, so
  // the way back is open.
  const back = await operations().atlasPreviewSurgicalRewind({ ...request, targetRef: done.ok ? done.preRewindTag : "" });
  expect(back.ok && back.changes.map(({ filePath }) => filePath)).toContain(cartPage);
  expect(await checkpointFamily(data)().checkpointCreate({ cwd: project, label: "Läuft gut" })).toMatchObject({ tag: expect.stringMatching(/^lauft-gut-\d/) });
  // A checkpoint is found by its label too, whatever the case of its letters. Nothing has changed
  // since it was made, so there is nothing to rewind.
  expect(await operations().atlasPreviewSurgicalRewind({ ...request, targetRef: "läuft gut" })).toMatchObject({ ok: true, changes: [] });

  write({ [products]: "later" });
  // Undoing touches just what the rewind had changed. The section's files are as in HEAD again,
  // while the other page keeps what was written after the rewind.
  await checkpointFamily(data)().checkpointRewind({ cwd: project, targetTag: done.ok ? done.preRewindTag : "", isUndo: true });
  expect(git("status", "--porcelain")).toBe(` M ${products}\n`);
  expect(textOf(products)).toBe("later");
});

it("a section that had another route then goes back as well", async () => {
  const router = "src/router.tsx";
  // Neither change is committed, so HEAD still has the section under `/cart` while today's map has
  // it under `/basket`. Looking for the new route in the old state would find nothing.
  write({ [router]: textOf(router).replace('path: "cart"', 'path: "basket"'), [cartPage]: `${textOf(cartPage)}// newer\n` });
  const { index } = await maps.read(project);
  const { slug = "" } = index.sections.find(({ route }) => route === "/basket") ?? {};
  const preview = await operations().atlasPreviewSurgicalRewind({ cwd: project, sectionSlug: slug, targetRef: "HEAD", sectionFiles: [], sharedSpineFiles: [], allOtherSectionFiles: [] });
  // The router has changed as well but isn't among the section's files, so the preview leaves it
  // out.
  expect(preview).toMatchObject({ ok: true, changes: [{ filePath: cartPage, change: "restored" }] });
});
