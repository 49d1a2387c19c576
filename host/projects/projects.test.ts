import { randomUUID } from "node:crypto";
import {
  chmodSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, realpathSync, renameSync, rmSync, statSync, symlinkSync, utimesSync, writeFileSync,
} from "node:fs";
import { homedir, tmpdir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { runGit } from "../coder/run-git.ts";
import { openDatabase } from "../data/database.ts";
import { writeEnvVariable } from "../vault/env-file.ts";
import { contextFileFamily } from "./context-file-family.ts";
import { projectFileFamily } from "./project-file-family.ts";
import { removeUnfinishedFiles } from "./unfinished-files.ts";

let path: string;
let database: ReturnType<typeof openDatabase>["database"];
let projects: ReturnType<ReturnType<typeof projectFileFamily>>;
let context: ReturnType<ReturnType<typeof contextFileFamily>>;

beforeEach(() => {
  path = realpathSync(mkdtempSync(join(tmpdir(), "daravor-projects-")));
  database = openDatabase(":memory:").database;
  const data = { path, database };
  projects = projectFileFamily(data)();
  context = contextFileFamily(data)();
  return () => rmSync(path, { recursive: true, force: true });
});

function ownersFolder(): string {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-code-")));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

async function createProject(input: Parameters<typeof projects.projectsCreate>[0]) {
  const answer = await projects.projectsCreate(input);
  if (!answer.ok) throw new Error(answer.error);
  return answer;
}

test("what a kill has left in the middle of a write goes away, and nothing else", async () => {
  const { project } = await createProject({ name: "shop" });
  const unfinished = [join(path, `.vault.key.${randomUUID()}`), join(path, "bots", "tea", `.avatar.png.${randomUUID()}`), join(project.path, "src", `.a.ts.${randomUUID()}`)];
  const own = [join(project.path, "src", randomUUID()), join(project.path, ".env")];
  for (const folder of [join(project.path, "src"), join(path, "bots", "tea")]) mkdirSync(folder, { recursive: true });
  for (const file of [...unfinished, ...own]) writeFileSync(file, "x");
  await removeUnfinishedFiles(path, [project.path]);
  expect([...unfinished, ...own].map((file) => existsSync(file))).toEqual([false, false, false, true, true]);
});

test("a new project gets a folder of its own with its plan files, and becomes active unless it is a draft", async () => {
  mkdirSync(join(path, "projects", "my-shop"), { recursive: true });
  writeFileSync(join(path, "projects", "my-shop", "STATE.md"), "someone else's");
  const first = await createProject({ name: " My Shop! ", description: "Sells tea.", notesPlanContent: "# Mine" });
  expect(first.project.path).toBe(join(path, "projects", "my-shop-2"));
  expect(first.project.id).toMatch(/^proj_my-shop-2_[0-9a-z]{4}$/);
  const files = ["MASTER_PLAN.md", "ARCHITECTURE.md", "TRUTH_PLAN.md", "NOTES.md", "RESEARCH.md", "STATE.md"];
  expect(first.project["files"]).toEqual(files);
  expect(readdirSync(first.project.path).toSorted()).toEqual([...files, "PROJECT_TRUTH.md", ".git"].toSorted());
  expect(await writeEnvVariable(first.project.path, "KEY", "x")).toBe(".env");
  expect(await runGit(first.project.path, ["status", "--porcelain"])).not.toContain(".env");
  expect(await projects.projectReadFile(first.project.path, "MASTER_PLAN.md")).toBe("# My Shop! — MASTER PLAN\n\nSells tea.");
  expect(await projects.projectReadFile(first.project.path, "NOTES.md")).toBe("# Mine");

  const draft = await createProject({ name: "東京", status: "draft" });
  expect(draft.hub).toEqual({ projects: [draft.project, first.project], activeProjectId: first.project.id });
  const next = await createProject({});
  expect(next.project.id).toMatch(/^proj_new-project_/);
  expect(await projects.projectsGetHub()).toEqual(next.hub);
  expect(next.hub.activeProjectId).toBe(next.project.id);

  rmSync(first.project.path, { recursive: true });
  expect((await createProject({ name: "My Shóp" })).project.path).toBe(join(path, "projects", "my-shop-3"));
});

test("a folder that the owner has becomes a project, but never one that holds more than that", async () => {
  const shop = join(path, "projects", "old-shop");
  mkdirSync(shop, { recursive: true });
  writeFileSync(join(shop, "MASTER_PLAN.md"), "# Shop");
  const opened = await projects.projectsOpenFolder({ path: `${shop}/` });
  expect(opened).toMatchObject({ ok: true, project: { name: "old-shop", path: shop, masterPlanExcerpt: "# Shop" } });
  expect(readdirSync(shop)).toEqual(["MASTER_PLAN.md"]);
  // So file managers copy it.
  expect((await projects.projectsOpenFolder({ path: `"${shop}"` }))).toMatchObject({ hub: { projects: [{ path: shop }] } });
  expect(await projects.projectsOpenFolder({ path: "~" })).toMatchObject({ ok: false, error: expect.stringContaining("far more than one project") });
  for (const system of ["/etc", "/var", "/dev", "/usr/lib", "/proc/self"]) expect(await projects.projectsOpenFolder({ path: system }), system).toMatchObject({ ok: false });
  mkdirSync(join(shop, ".git"));
  mkdirSync(join(shop, "src"));
  expect(await projects.projectsListFolders({ path: shop })).toMatchObject({ ok: true, path: shop, mayOpen: true, folders: [{ name: "src", path: join(shop, "src") }] });
  expect(await projects.projectsListFolders({ path: "~" })).toMatchObject({ ok: true, mayOpen: false });
  const above = await projects.projectsListFolders({ path: "/" });
  expect(above.ok && above.folders.map(({ name }) => name)).not.toContain("etc");
  for (const closed of ["/etc", "~/.ssh", join(path, "nowhere")]) expect(await projects.projectsListFolders({ path: closed }), closed).toMatchObject({ ok: false });
  expect(await projects.projectsOpenFolder({ path: join(path, "nowhere") })).toMatchObject({ ok: false, error: expect.stringContaining("There is no folder") });
});

test("folders of two companies that have the same name are two companies", async () => {
  const code = ownersFolder();
  const open = async (...names: string[]) => {
    const folder = resolve(code, ...names);
    mkdirSync(folder, { recursive: true });
    const opened = await projects.projectsOpenFolder({ path: folder });
    return opened.ok ? [opened.project.name, opened.project["companyName"]] : opened.error;
  };
  await createProject({ name: "Tea Shop" });
  expect([await open("tea-shop"), await open("oak", "web"), await open("elm", "web"), await open("old", "elm", "web")]).toEqual([
    ["tea-shop", undefined], ["web", undefined], ["web", "web (elm)"], ["web", "web (old/elm)"],
  ]);
  expect(await open(path, "projects", "ash", "web")).toEqual(["web", "web (ash)"]);
});

test("a project whose folder was moved stays the same one, with its ideas and plans, and one that is gone says so", async () => {
  const code = ownersFolder();
  const [before, after] = [join(code, "tea"), join(code, "work", "tea shop")] as const;
  for (const folder of [before, join(code, "work")]) mkdirSync(folder);
  const opened = await projects.projectsOpenFolder({ path: before });
  database.run("INSERT INTO bridge_programs VALUES ('b', 'cursor', 'Cursor', '', 0, 0, ?, 0)", [before]);
  database.run("INSERT INTO ideas (project, id, record, saved_at) VALUES (?, 'i', '{}', 0)", [before]);
  database.run("INSERT INTO plans VALUES ('tea', 'p', ?, '[]', '[]', 1, 0)", [JSON.stringify({ title: "Cart", projectPath: before })]);
  renameSync(before, after);
  await expect(projects.projectReadFile(before, "a.md")).rejects.toThrow("isn't there any more. If it was moved");
  const onMoved = vi.fn();
  const moved = await projectFileFamily({ path, database }, onMoved)().projectsOpenFolder({ path: after });
  expect(onMoved.mock.calls).toEqual([[before, after]]);
  expect(database.get("SELECT project_path FROM bridge_programs")).toEqual({ project_path: after });
  expect(moved).toMatchObject({ ok: true, project: { id: opened.ok && opened.project.id, name: "tea", path: after }, hub: { projects: [{ path: after }] } });
  expect(database.get("SELECT project FROM ideas")).toEqual({ project: after });
  expect(JSON.parse(String(database.get("SELECT head FROM plans")?.["head"]))).toEqual({ title: "Cart", projectPath: after });

  rmSync(after, { recursive: true });
  mkdirSync(before);
  expect(await projects.projectsOpenFolder({ path: before })).toMatchObject({ hub: { projects: [{ path: before }, { path: after }] } });
});

test("a project whose folder was deleted begins anew, and keeps what isn't in the folder", async () => {
  const first = await createProject({ name: "Tea", description: "Old" });
  const again = { name: "Tea", description: "New", insteadOf: first.project.id };
  expect(await projects.projectsCreate(again)).toMatchObject({ ok: false });
  const record = { ...first.project, sessionIds: ["chat"], checklist: [], completedAt: 5, updatedAt: Date.now() + 1 };
  await projects.projectsSaveHub({ projects: [record], activeProjectId: null });
  rmSync(first.project.path, { recursive: true });
  const { hub, project } = await createProject(again);
  expect(hub.projects).toEqual([project]);
  expect(project).toMatchObject({ id: first.project.id, path: first.project.path, sessionIds: ["chat"], checklist: [{ id: "step_1" }, { id: "step_2" }] });
  expect(project["completedAt"]).toBeUndefined();
  expect(await projects.projectReadFile(project.path, "MASTER_PLAN.md")).toContain("New");
});

test("a project that came or moved with the saved list is known by its folder at once", async () => {
  const code = ownersFolder();
  const [first, second, last] = ["tea", "shop", "work"].map((name) => join(code, name)) as [string, string, string];
  const save = (folder: string, updatedAt: number) => projects.projectsSaveHub({ projects: [{ id: "tea", name: "Tea", path: folder, updatedAt }], activeProjectId: null });
  for (const [updatedAt, folder] of [first, second].entries()) {
    mkdirSync(folder);
    expect(await save(folder, updatedAt + 1)).toMatchObject({ paths: { tea: folder } });
  }
  renameSync(second, last);
  expect(await projects.projectsOpenFolder({ path: last })).toMatchObject({ project: { id: "tea", path: last } });
});

test("a write replaces the file as a whole and keeps its mode", async () => {
  const { project } = await createProject({ name: "tea" });
  const script = join(project.path, "tools", "run.sh");
  const write = (relativePath: string, content: string) =>
    projects.projectsWriteFile({ projectPath: project.path, relativePath, content });
  expect(await write("tools\\run.sh", "one")).toMatchObject({ ok: true, files: expect.arrayContaining(["STATE.md"]) });
  chmodSync(script, 0o750);
  await write("./tools/run.sh", "zwei ü");
  expect(readFileSync(script, "utf8")).toBe("zwei ü");
  expect(statSync(script).mode & 0o777).toBe(0o750);
  expect(readdirSync(join(project.path, "tools"))).toEqual(["run.sh"]);
  expect(await write("tools", "text")).toMatchObject({ ok: false });
  await write("TRUTH_PLAN.md", "done means done");
  expect(await projects.projectReadFile(project.path, "PROJECT_TRUTH.md")).toBe("done means done");
  expect(await projects.projectReadFile(project.path, "missing/file.md")).toBe("File not found: missing/file.md");
});

test("a file that was written elsewhere is told from what is written here", async () => {
  const { project: { path: folder } } = await createProject({ name: "shop" });
  const isBrought = async (name: string) => (await projects.projectReadTimes(folder, [name]))[0]?.isBrought;
  const file = join(folder, "pay.js");
  writeFileSync(file, "1");
  writeFileSync(file, "2");
  expect(await isBrought("pay.js")).toBe(false);
  // As editors save, and as one moves a file into the place of another.
  writeFileSync(join(folder, "new.js"), "3");
  renameSync(join(folder, "new.js"), file);
  chmodSync(file, 0o755);
  expect(await isBrought("pay.js")).toBe(false);
  writeFileSync(join(folder, "new.js"), "4");
  utimesSync(join(folder, "new.js"), new Date(), new Date(Date.now() - 3000));
  renameSync(join(folder, "new.js"), file);
  expect(await isBrought("pay.js")).toBe(true);
  writeFileSync(file, "5");
  expect([await isBrought("pay.js"), await isBrought("gone.js")]).toEqual([false, undefined]);
});

test("no path leads out of a registered folder", async () => {
  const { project } = await createProject({ name: "tea" });
  const outside = join(path, "outside");
  mkdirSync(outside);
  writeFileSync(join(outside, "secret.txt"), "secret");
  symlinkSync(outside, join(project.path, "linked-folder"));
  symlinkSync(join(outside, "secret.txt"), join(project.path, "linked-file.txt"));
  symlinkSync(join(outside, "new.txt"), join(project.path, "dangling.txt"));
  symlinkSync(join(project.path, "STATE.md"), join(project.path, "inner-link.md"));

  for (const relativePath of [
    "../../outside/secret.txt", "docs/../../../outside/secret.txt", "..\\..\\outside\\secret.txt", "..", ".", "",
    join(outside, "secret.txt"), "C:\\Windows\\win.ini", "C:file", "\\\\server\\share",
    "linked-folder/secret.txt", "linked-folder/new/file.txt", "linked-file.txt", "dangling.txt", "STATE.md\0.png",
  ]) {
    await expect(projects.projectReadFile(project.path, relativePath), relativePath).rejects.toThrow("no path inside");
    const written = await projects.projectsWriteFile({ projectPath: project.path, relativePath, content: "x" });
    expect(written, relativePath).toEqual({ ok: false, error: expect.stringContaining("no path inside") });
  }
  expect(readdirSync(outside)).toEqual(["secret.txt"]);
  expect(readFileSync(join(outside, "secret.txt"), "utf8")).toBe("secret");

  expect(await projects.projectsWriteFile({ projectPath: `${project.path}/`, relativePath: "inner-link.md", content: "x" }))
    .toMatchObject({ ok: true });
  expect(readFileSync(join(project.path, "STATE.md"), "utf8")).toBe("x");
  expect(await projects.projectRealFileName(project.path, "inner-link.md")).toBe("STATE.md");
  for (const projectPath of [outside, path, join(project.path, ".."), join(project.path, "linked-folder"), ""]) {
    await expect(projects.projectReadFile(projectPath, "secret.txt"), projectPath).rejects.toThrow("is not the folder of a project");
  }
});

test("saved projects open the folder they name, but none that holds secrets, and the newer copy of a project stays", async () => {
  const site = join(path, "..", `site-${basename(path)}`);
  mkdirSync(site);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(site, { recursive: true, force: true });
  });
  writeFileSync(join(site, "index.html"), "tea");
  const save = async (...changed: { id: string; path: string; updatedAt: number }[]) => {
    const answer = await projects.projectsSaveHub({
      projects: changed.map((project) => ({ name: "Tea Shop", ...project })),
      activeProjectId: changed[0]?.id ?? null,
    });
    return answer.ok ? answer.paths : answer.error;
  };
  const own = join(path, "projects", "tea-shop");
  expect(await save({ id: "lost", path: "C:\\Projects\\tea", updatedAt: 2 }, { id: "site", path: `${site}/`, updatedAt: 2 }))
    .toEqual({ lost: own, site: realpathSync(site) });
  expect(await projects.projectReadFile(site, "index.html")).toBe("tea");
  expect(await projects.projectsGetHub()).toMatchObject({ projects: [{ id: "lost", path: own }, { id: "site" }], activeProjectId: "lost" });

  mkdirSync(join(path, "profiles"));
  for (const [number, secret] of ["/", homedir(), dirname(path), path, join(path, "profiles"), site, "projects", ""].entries()) {
    expect(await save({ id: "lost", path: secret, updatedAt: 3 + number }), secret).toEqual({ lost: own });
  }
  vi.stubEnv("HOME", site);
  for (const folder of [".ssh", "code"]) mkdirSync(join(site, folder));
  expect(await save({ id: "lost", path: join(site, ".ssh"), updatedAt: 20 })).toEqual({ lost: own });
  const moved = { lost: join(realpathSync(site), "code") };
  expect(await save({ id: "lost", path: join(site, "code"), updatedAt: 21 })).toEqual(moved);
  expect(await save({ id: "lost", path: own, updatedAt: 1 })).toEqual(moved);
});

test("a reviewer gets the files that he needs, and none with a secret or from outside", async () => {
  const { project } = await createProject({ name: "shop" });
  const files = {
    "src/cart/total.ts": "export const total = 1;", "src/a/index.ts": "a", "src/b/index.ts": "b", "texte/über-uns.md": "Wir", ".env": "KEY=1", "certs/site.pem": "x",
    "config/service-account-prod.json": "{}", "deploy-key": "-----BEGIN OPENSSH PRIVATE KEY-----",
  };
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(join(project.path, name, ".."), { recursive: true });
    writeFileSync(join(project.path, name), text);
  }
  writeFileSync(join(path, "outside.md"), "outside");
  symlinkSync(".env", join(project.path, "README.md"));
  const read = async (request: Partial<Parameters<typeof context.webAiReadContextFiles>[0]>) =>
    (await context.webAiReadContextFiles({ paths: [], projectPath: project.path, maxCharsPerFile: 500, ...request })).files;

  const refused = [".env", "certs/site.pem", "config/service-account-prod.json", "deploy-key", "../../outside.md", join(path, "outside.md"), "README.md", join(project.path, "README.md"), "missing.md"];
  expect(await read({ paths: ["STATE.md", ...refused, join(project.path, "src/a/index.ts")] })).toMatchObject([{ path: "STATE.md" }, { content: "a" }]);
  expect(await read({ planMarkdownHint: "Mend `total.ts` and ./src/b/index.ts, but no index.ts, .env or certs/site.pem." }))
    .toEqual([{ path: "src/cart/total.ts", content: files["src/cart/total.ts"] }, { path: "src/b/index.ts", content: "b" }]);
  const asNamed = ["total.ts", "src\\cart\\total.ts:1", "index.ts"];
  expect(await read({ paths: asNamed })).toEqual(asNamed.slice(0, 2).map((name) => ({ path: name, content: files["src/cart/total.ts"] })));
  expect(await read({ planMarkdownHint: "Kürze über-uns.md." })).toMatchObject([{ content: "Wir" }]);
  // A plan may hold a picture as text.
  const start = process.cpuUsage();
  await read({ planMarkdownHint: "iVBORw0KGgo/".repeat(20_000) });
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(5000);

  await runGit(project.path, ["add", "STATE.md"]);
  await runGit(project.path, ["-c", "user.name=o", "-c", "user.email=o@shop.test", "commit", "-qm", "Begin the shop"]);
  const [list, commits] = await read({ includeWorkspaceDigest: true });
  expect(list?.content).toContain("src/cart/total.ts");
  expect(list?.content).not.toMatch(/\.env|site\.pem/);
  expect(commits).toMatchObject({ path: "__RECENT_GIT_LOG_STAT__.txt", content: expect.stringMatching(/Begin the shop\n STATE\.md/) });
});
