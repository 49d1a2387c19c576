// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { SavedProjectHub, StoredProject } from "#common/operations/project-file-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { createProjectHub } from "./project-hub.ts";
import { nameWithCompany } from "./project-records.ts";

/**
 * The path that the pretend host reports for each project it saves. Tests recognise by it that a
 * save's answer has reached the record.
 */
const folder = "/home/owner/.daravor/projects/tea-shop";

/** Keeps projects and files as the host does. */
function openShell(projects: StoredProject[] = [], activeProjectId: string | null = null) {
  const shell = { projects, activeProjectId, saved: [] as SavedProjectHub[], files: new Map<string, string>() };
  const operations: Partial<ShellBridge> = {
    projectsGetHub: async () => ({ projects: shell.projects, activeProjectId: shell.activeProjectId }),
    async projectsCreate({ name = "", status }) {
      // The name doubles as the id, so a test can tell it in advance.
      const project = { id: name, name, path: `/srv/${name}`, status };
      shell.projects = [project, ...shell.projects];
      return { ok: true, project, hub: { projects: shell.projects, activeProjectId: shell.activeProjectId } };
    },
    async projectsSaveHub(hub) {
      // A copy, so that later changes to the hub's objects can't alter what was recorded.
      shell.saved.push(structuredClone(hub));
      return { ok: true, paths: Object.fromEntries(hub.projects.map(({ id }) => [id, folder])) };
    },
    // A missing file is answered with a text and not with an error. The hub has to tell this text
    // from real content, or it would end up in the plan files.
    projectReadFile: async (_path, name) => shell.files.get(name) ?? `File not found: ${name}`,
    async projectsWriteFile({ relativePath, content }) {
      shell.files.set(relativePath, content);
      return { ok: true, files: [] };
    },
  };
  // The cast is needed because just the operations used here are given.
  setShellBridge(operations as ShellBridge);
  return shell;
}

// Hubs share their saved state through localStorage, so what one test leaves there would turn up
// in the next.
beforeEach(() => localStorage.clear());
afterEach(() => setShellBridge(null));

describe("without a shell", () => {
  it("creates projects, keeps drafts in the background and shows the same projects after a reload", async () => {
    const hub = createProjectHub();
    const draft = await hub.createNewProject({ name: "First idea", status: "draft" });
    // Nothing was active yet, so even a draft takes the place.
    expect(hub.getActiveProject()).toEqual(draft.ok && draft.project);
    await hub.createNewProject({ name: " Tea Shop! ", description: "Sells tea." });
    // Now a project is active, and a draft must not push it out.
    await hub.createNewProject({ name: "Later", status: "draft" });
    // The name is trimmed and put in lower case, and what can't stand in an id becomes a hyphen:
    // "Tea Shop!" gives "tea-shop-", followed by an underscore and four random characters.
    expect(hub.getActiveProject()).toMatchObject({
      id: expect.stringMatching(/^proj_tea-shop-_[0-9a-z]{4}$/),
      masterPlanExcerpt: "# Tea Shop! — MASTER PLAN\n\nSells tea.",
      workspaceState: { executionMode: "director", codingPlatform: "zerudoravoz", threads: { length: 3 } },
    });
    // A second hub stands for the reloaded page: it has nothing but localStorage to start from.
    expect(createProjectHub().getState()).toEqual(hub.getState());
    // Once the owner has put his project aside, the empty place is meant. Unlike the very first
    // draft, this one must not fill it.
    hub.setProjectAside();
    await hub.createNewProject({ name: "For nobody yet", status: "draft" });
    expect(hub.getActiveProject()).toBeNull();
  });

  it("records checkpoints and opens threads", async () => {
    const hub = createProjectHub();
    const created = await hub.createNewProject({ name: "Tea", status: "draft" });
    const id = created.ok ? created.project.id : "";
    // The empty checklist must not wipe out the two steps that a new project starts with; the
    // length of 2 below shows it.
    await hub.recordTaskStepCheckpoint({ projectId: id, step: "click", prompt: "Buy tea", blockerNote: "Wait", sessionId: "s1", checklist: [] });
    // A prompt that is left out keeps the earlier "Buy tea", while an empty blocker note clears
    // "Wait".
    await hub.recordTaskStepCheckpoint({ projectId: id, step: "type", blockerNote: "", sessionId: "s2" });
    // The session is known already, so it must neither appear twice nor change its place.
    await hub.linkSessionToProject(id, "s1");
    expect(hub.getActiveProject()).toMatchObject({
      status: "in_progress", lastCheckpointStep: "type", lastTaskPrompt: "Buy tea", blockerNote: "", sessionIds: ["s2", "s1"], checklist: { length: 2 },
    });

    // This one is among the three threads that a project begins with, so it is found and not
    // added.
    expect(await hub.selectOrCreateProjectSubThread(id, "bug_hunt", "")).toMatchObject({ threadId: `thread_bug_${id}` });
    const opened = await hub.selectOrCreateProjectSubThread(id, "pricing", "");
    expect(opened).toMatchObject({ title: "💬 pricing", category: "general" });
    // Case doesn't count when a thread is looked up, so the number of threads grows from three to
    // four and no further.
    expect(await hub.selectOrCreateProjectSubThread(id, "Pricing", "")).toEqual(opened);
    expect(hub.getActiveProject()?.workspaceState).toMatchObject({ activeThreadId: opened.threadId, threads: { length: 4 } });
    // An unknown id gives null and leaves the active project alone.
    expect(await hub.selectProject("unknown")).toBeNull();
    expect(hub.getActiveProject()?.id).toBe(id);
  });

  it("finds the project that a company's identity means, and never gives it the name of another", async () => {
    const hub = createProjectHub();
    const shop = await hub.upsertProjectFromIdentityLock({ companyName: "Acme", projectName: "Shop", projectPath: "c:\\code\\acme-shop" });
    const found = async (identity: Parameters<typeof hub.upsertProjectFromIdentityLock>[0]) =>
      (await hub.upsertProjectFromIdentityLock(identity))?.id === shop?.id;
    // An identity that says nothing means the project at hand.
    expect(await found({})).toBe(true);
    // Paths are compared without regard to case, the kind of slash or a slash at the end.
    expect(await found({ projectPath: "C:/Code/Acme-Shop/" })).toBe(true);
    // The company alone is enough here, in any case. The match also fills in the account's address
    // and takes over the new spelling "acme", which shows in the last list.
    expect(await found({ companyName: "acme", primaryAccountEmail: "tea@acme.test" })).toBe(true);
    expect(hub.getActiveProject()).toMatchObject({ name: "Shop", primaryAccountEmail: "tea@acme.test" });
    // The same company with another project name and path is a project of its own.
    expect(await found({ companyName: "Acme", projectName: "App", projectPath: "c:\\code\\acme-app" })).toBe(false);
    // The same project name under another company must not be taken for the first shop.
    expect(await found({ companyName: "Birch", projectName: "Shop", projectPath: "c:\\code\\birch-shop" })).toBe(false);
    // Sorting goes by character code, so "acme" in lower case comes after the capitals.
    expect(hub.getState().projects.map(({ name, companyName }) => `${companyName} ${name}`).toSorted())
      .toEqual(["Acme App", "Birch Shop", "acme Shop"]);
  });
});

describe("with a shell", () => {
  // The low `updatedAt` makes these older than anything the hub changes during a test.
  const stored = (id: string, updatedAt: number, more = {}): StoredProject => ({ id, name: id, path: `/srv/${id}`, updatedAt, ...more });

  it("takes over its projects, keeps what is newer here and brings it what it lacks", async () => {
    const offline = createProjectHub();
    // Made before there is a shell, so it lies in localStorage alone until a hub brings it to the
    // host.
    const own = await offline.createNewProject({ name: "Own" });
    const ownId = own.ok ? own.project.id : "";
    // Deliberately untidy: an old plan file name, an unknown status and a checklist entry that is
    // no object. The hub is expected to mend the first two and drop the entry.
    openShell([stored("tea", 5, { truthPlanFile: "PROJECT_TRUTH.md", status: "odd", checklist: [{ id: "s" }, "x"] })], "tea");
    const hub = createProjectHub();
    await hub.refreshFromDisk();
    expect(hub.getActiveProject()).toMatchObject({ id: "tea", truthPlanFile: "TRUTH_PLAN.md", status: "in_progress", checklist: { length: 1 } });

    // This change makes the hub's record newer than the host's, which still says 5. The next
    // refresh therefore has to keep "paused".
    await hub.setProjectStatus("tea", "paused");
    const shell = openShell([stored("tea", 5)], "tea");
    await hub.refreshFromDisk();
    // The save carries the host's project as well as the one made offline. Both sides are sorted,
    // as the order doesn't matter here.
    expect(shell.saved.at(-1)?.projects.map(({ id }) => id).toSorted()).toEqual([ownId, "tea"].toSorted());
    expect(hub.getActiveProject()).toMatchObject({ status: "paused", path: folder });

    // A host that knows no projects must not empty the hub.
    openShell();
    await hub.refreshFromDisk();
    expect(hub.getState().projects).toHaveLength(2);
  });

  it("lets every window work for a project of its own", async () => {
    openShell([stored("tea", 5), stored("coffee", 5)], "tea");
    // Two hubs in one page stand for two windows.
    const [hub, otherWindows] = [createProjectHub(), createProjectHub()];
    await Promise.all([hub.refreshFromDisk(), otherWindows.refreshFromDisk()]);
    await otherWindows.selectProject("coffee");
    // The host now names the other window's choice as active. The first hub has chosen already and
    // must stay with "tea" when it refreshes.
    openShell([stored("tea", 5), stored("coffee", 5)], "coffee");
    await hub.refreshFromDisk();
    expect([hub.getActiveProject()?.id, otherWindows.getActiveProject()?.id]).toEqual(["tea", "coffee"]);
    await hub.createNewProject({ name: "idea", status: "draft" });
    expect(hub.getActiveProject()?.id).toBe("tea");
  });

  it("lets a choice made while the shell answers stand", async () => {
    openShell([stored("tea", 5), stored("coffee", 5)], "tea");
    const hub = createProjectHub();
    await hub.refreshFromDisk();
    // Not awaited on purpose: the selection has to fall between the question to the host and its
    // answer, which still names "tea".
    const refreshed = hub.refreshFromDisk();
    await hub.selectProject("coffee");
    await refreshed;
    expect(hub.getActiveProject()?.id).toBe("coffee");
  });

  it("adds routed notes to what the files hold, even two at a time, and leaves a file that it can't read", async () => {
    const shell = openShell([stored("tea", 5, { notesPlanExcerpt: "old excerpt" })], "tea");
    shell.files.set("NOTES.md", "# Written by hand\n");
    const hub = createProjectHub();
    await hub.refreshFromDisk();
    // Started together, because both notes go into the same files. If each read the file before
    // the other had written, one note would be lost.
    await Promise.all([hub.appendNoteToProjectState("tea", " Buy cups ", "Acme"), hub.appendNoteToProjectState("tea", "Buy pots")]);
    expect(shell.files.get("NOTES.md")).toMatch(
      /^# Written by hand\n\n- \*\*\[\d{4}-\d\d-\d\d \d\d:\d\d\] \[FEATURE_IDEA\] \(Routed while working in Acme\)\*\*: Buy cups\n\n- .+\*\*: Buy pots\n$/,
    );
    // The file didn't exist, so it begins with a heading; NOTES.md above keeps its own beginning.
    expect(shell.files.get("STATE.md")).toMatch(/^# tea — STATE.md\n\n- /);
    const project = hub.getActiveProject();
    // The inbox has the newest note first, while the files have it last. A note without a source
    // bears the name "tea".
    expect(project?.crossProjectInbox.map(({ note, sourceProjectName }) => [note, sourceProjectName])).toEqual([["Buy pots", "tea"], ["Buy cups", "Acme"]]);
    // `toBe` asks for the very same array, so the two places can't drift apart.
    expect(project?.workspaceState.crossProjectInbox).toBe(project?.crossProjectInbox);

    // From here on each read fails. `values()` doesn't go through `get`, so the contents can still
    // be compared.
    vi.spyOn(shell.files, "get").mockImplementation(() => { throw new Error("The disk is gone."); });
    const before = [...shell.files.values()];
    await hub.appendNoteToProjectState("tea", "Buy milk");
    expect([...shell.files.values()]).toEqual(before);
    // The note still reaches the inbox, though the files and the excerpt stay as they were.
    expect(hub.getActiveProject()).toMatchObject({ notesPlanExcerpt: project?.notesPlanExcerpt, crossProjectInbox: [{ note: "Buy milk" }, {}, {}] });
    expect(await hub.appendNoteToProjectState("unknown", "x")).toBeNull();
  });

  it("queues a routed task on the checklist", async () => {
    openShell([stored("tea", 5)], "tea");
    const hub = createProjectHub();
    await hub.refreshFromDisk();
    // The queue holds the trimmed task, and the checklist step adds where it came from. A stored
    // project without a checklist starts with an empty one, so this is its sole step.
    expect(await hub.enqueueTaskForProject("tea", " Send the invoice ", "Acme")).toMatchObject({
      queuedTasks: ["Send the invoice"],
      lastTaskPrompt: "Send the invoice",
      checklist: [{ step: "Send the invoice [Routed from Acme]", status: "pending" }],
    });
    expect(await hub.enqueueTaskForProject("unknown", "x")).toBeNull();

    // No project is called "Coffee", so a draft is made to receive the note.
    const routed = await hub.routeCrossProjectNote({ targetProjectName: "Coffee", note: "Buy cups" });
    expect(routed).toMatchObject({ ok: true, createdAsDraft: true, targetProject: { name: "Coffee", status: "draft", crossProjectInbox: [{ note: "Buy cups" }] } });
    if (!routed.ok) return;
    const { id, crossProjectInbox: [item] } = routed.targetProject;
    // Promoting marks the note as read and adds a milestone at the end of the checklist, which
    // names the project that was active when the note was routed.
    expect(await hub.triageCrossProjectInboxItem(id, item?.id ?? "", "promote_to_milestone")).toMatchObject({ ok: true, item: { read: true } });
    expect(hub.findProject(id)?.checklist.at(-1)).toMatchObject({ step: "[FEATURE_IDEA] Buy cups", verification: "Promoted from Cross-Project Inbox (tea)" });
    expect(await hub.triageCrossProjectInboxItem(id, "unknown", "keep_in_notes")).toEqual({ ok: false });
    // Neither the new draft nor the triage may move the owner away from his project.
    expect(hub.getActiveProject()?.id).toBe("tea");
  });
});

// The company follows in brackets. In the last case it already contains the project's name, so it
// stands alone instead of giving "website (website (acme))".
it.each([
  [{ name: "Tea" }, "Tea"],
  [{ name: "Website", companyName: "Oak" }, "Website (Oak)"],
  [{ name: "website", companyName: "website (acme)" }, "website (acme)"],
])("calls %j so that no other project is meant", (project, name) => expect(nameWithCompany(project)).toBe(name));

it("lets the owner remove a task that waits, and bring it back", async () => {
  const hub = createProjectHub();
  const created = await hub.createNewProject({ name: "Oak" });
  const id = created.ok ? created.project.id : "";
  // Skips the two steps that a new project starts with, so that the routed tasks remain.
  const waiting = () => [hub.findProject(id)?.queuedTasks, hub.findProject(id)?.checklist.slice(2).map(({ step }) => step)];
  for (const task of ["Send the invoice", "Order wood"]) await hub.enqueueTaskForProject(id, task, "Tea");
  const bringBack = await hub.dropQueuedTask(id, "Send the invoice");
  // The task must leave the queue and the checklist together, although the checklist words it with
  // its source.
  expect(waiting()).toEqual([["Order wood"], ["Order wood [Routed from Tea]"]]);
  // Dropping returns the function that undoes it. The task comes back at the end of both lists,
  // not in its old place.
  await bringBack();
  expect(waiting()).toEqual([["Order wood", "Send the invoice"], ["Order wood [Routed from Tea]", "Send the invoice [Routed from Tea]"]]);
});
