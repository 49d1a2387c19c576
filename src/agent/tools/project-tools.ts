/*
 * Carries out the steps by which the model finds, opens and creates projects and adds notes,
 * plans, research, pictures and open choices to them. Steps that look a project up by name read
 * the hub anew from disk first and let findProject decide which one is meant; the others work on
 * the project in task.project. Opening and creating hand the project on as turnsTo, and what a
 * task has created is remembered in begunBy, because it decides whose company the next new project
 * belongs to. Names given by others are recorded as outside words, since they reach the model
 * through these answers.
 */
import { companyIdentityOf, resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { projectsMeant } from "#common/projects/projects-meant.ts";
import { nameToken } from "#common/text/name-token.ts";
import { wordsIn } from "#common/text/words-in.ts";
import type { projectToolFacts } from "#common/tools/project-tools.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { originKeyOf } from "#conversation/limits/lease-origins.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { getWordOrigins, titleOnly } from "#conversation/limits/word-origins.ts";
import { getUntrustedInputTaint, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { getOwnersChat } from "#conversation/session/session-prompts.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { isSameName, normalizeProjectPath } from "#projects/hub/project-names.ts";
import { namesByOthers, nameWithCompany, type ProjectRecord } from "#projects/hub/project-records.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { companyCalled } from "../browser/accounts/company-called.ts";
import { knownAccountsOf } from "../browser/actions/guards/known-accounts.ts";
import { takePicture } from "../browser/vision/take-picture.ts";
import type { ProjectIdentityLock } from "../browser/core/contract.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { noteKnownLines } from "./known-lines.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { readMasterPlan, withMilestonesNow, withNewMilestones, withoutDropped } from "./project-milestones.ts";
import { stepsSchema } from "./task-tools.ts";

const listProjects: ExtendedTool = async (action, { logActivity, task }) => {
  const { projects } = await projectHub.refreshFromDisk();
  logActivity(action.tool, "Listed the projects");
  // Has to happen in the same step that shows the names: from then on the chat counts as having
  // read them.
  noteNames(projects, task);
  return projects.length > 0 ? `=== 📁 PROJECTS (${projects.length}) ===\n${describeAll(projects, task.project)}` : 'There are no projects yet. "create_coding_project" makes one.';
};

const openProject: ExtendedTool = async (action, { getShellBridge, logActivity, signal, task }) => {
  const { projects } = await projectHub.refreshFromDisk();
  signal.throwIfAborted();
  // Without a name, a folder or file that the step mentions is tried, as findProject also compares
  // paths. If all are blank, nothing is looked up and the answer lists the projects.
  const wanted = nameIn(action) || actionText(action, "query", "cwd", "filePath").trim();
  const known = wanted ? findProject(projects, wanted, task.project) : undefined;
  // Selecting goes by the id, since two projects can share a name. If the hub gives nothing back
  // for it, the step ends like one with an unknown name.
  const project = known && (await projectHub.selectProject(known.id));
  if (!project) return unknownProject(wanted, projects, task);
  noteNames([project], task);
  logActivity(action.tool, `Opened project "${project.name}"`);
  // Its folder may have been moved or deleted.
  const problem = project.path ? await getShellBridge()?.projectReadFile?.(project.path, project.masterPlanFile).then(() => "", reasonOf) : "";
  // The hub has switched by now, so turnsTo is given even when the folder can't be read, and only
  // the text warns. Without a shell that reads files, problem stays undefined and the plain
  // success text is used.
  return { outcome: "done", text: problem ? `⚠️ "${project.name}" is open, but its files can't be reached: ${problem}` : `✅ Opened project ${describe(project, project)}`, turnsTo: project };
};

/** The projects that a task has begun. */
const begunBy = new WeakMap<TaskFacts, readonly string[]>();

/**
 * A name that is taken ends the step unless the folder of that project is gone; then the new one
 * takes its place, provided that it would belong to the same company. Whose company that is gets
 * settled before anything is created.
 */
const createCodingProject: ExtendedTool = async (action, { agent, getActiveProjectIdentityLock, getShellBridge, logActivity, signal, task }) => {
  const name = nameIn(action);
  if (!name) return '⚠️ create_coding_project needs a "name".';
  const { projects } = await projectHub.refreshFromDisk();
  // "tea-shop" is the "Tea Shop".
  const known = projects.find((project) => isSameName(project.name, name) || (nameToken(name) !== "" && nameToken(project.name) === nameToken(name)));
  // Asked only for a project that was found, so for a new name isGone is false and known stays
  // undefined, which the calls below rely on.
  const isGone = known !== undefined && (await projectHub.isFolderGone(known));
  if (known && !isGone) return `⚠️ There is a project of that name: ${describe(known, task.project)}. Go to it with "open_project", or choose another name.`;
  const worksFor = companyForNew(action, agent, task, getActiveProjectIdentityLock());
  // A disk that isn't plugged in is no reason to give its chats and sign-ins away.
  const isOthers = known && worksFor && companyIdentityOf(known).companyEntityId !== worksFor.companyEntityId;
  if (isOthers) return `⚠️ Another company has a project of that name, whose folder can't be found now: ${describe(known, task.project)}. Choose another name.`;
  // The last point at which a stopped task leaves nothing behind: after it, the project is created
  // and noted without another look at the signal.
  signal.throwIfAborted();
  // The name counts as given by others when the chat has read outside text and the owner's own
  // messages don't hold it. In place of a lost project, the hub gets the old id as insteadOf and
  // no worksFor.
  const created = await projectHub.createNewProject({
    name,
    isNamedByOthers: getUntrustedInputTaint(task.sessionId).hasReadOutside && !saysWords(getOwnersChat(task.sessionId), name),
    description: actionText(action, "description", "summary", "content", "text") || undefined,
    targetUrl: actionText(action, "targetUrl", "url") || undefined,
    insteadOf: known?.id,
  }, known ? undefined : worksFor);
  if (!created.ok) return `❌ The project "${name}" was not created: ${created.error}`;
  logActivity(action.tool, `Created project "${name}"`);
  const { project } = created;
  // A new list is stored for this task object, and companyForNew reads it when the same task
  // creates its next project.
  begunBy.set(task, [...(begunBy.get(task) ?? []), project.id]);
  // What the plan files begin with, the model may write over unread.
  const plans = await Promise.all(project.files.map((file) => getShellBridge()?.projectReadFile?.(project.path, file)));
  // Where no shell can read files, the entries are undefined and join turns them into empty text,
  // so this never fails for want of a desktop program.
  noteKnownLines(task, plans.join("\n"));
  const text = `✅ Created project ${describe(project, project)}${known ? `. It takes the place of the one whose folder ${known.path} is gone` : ""}\nIts folder holds the plan files so far: ${project.files.join(", ") || "none"}.`;
  return { outcome: "done", text, turnsTo: project };
};

/** Whose sign-ins a new project gets; undefined for a company of its own. */
function companyForNew(action: AgentAction, agent: ExtendedToolContext["agent"], task: TaskFacts, lock: ProjectIdentityLock): ProjectRecord["worksFor"] {
  // The first rule that fits wins: a company that the owner has named, then the company of a
  // project that this same task has begun, then the one at work, and else none.
  const { project, ownersWords } = task;
  const atWork = { companyEntityId: lock.companyEntityId, companyName: lock.companyName };
  // Looked for in the owner's words without regard to capitals. A name that isn't there causes no
  // error: the rules below decide as if it hadn't been given.
  const named = actionText(action, "company", "companyName").trim();
  // Another company's sign-ins come with its name, so he has to have said it.
  if (named && ownersWords.toLowerCase().includes(named.toLowerCase())) {
    const { companyEntityId, companyDisplayName } = resolveCompanyWorkspaceIdentity({ companyName: companyCalled(named, lock) });
    return { companyEntityId, companyName: companyDisplayName };
  }
  // "Set up my three companies" begins one beside the other.
  if (project && begunBy.get(task)?.includes(project.id)) return project.worksFor;
  // The lock always holds some company, also when no project is open, so it is used only with an
  // open project or after work at a known account.
  return project || hasWorkedSignedIn(agent, task) ? atWork : undefined;
}

/** Without a project, the studio only stands in for a company: a new project is one of its own, unless the chat would lose the owner's sign-ins by that. */
function hasWorkedSignedIn(agent: ExtendedToolContext["agent"], { sessionId, ownersWords }: TaskFacts): boolean {
  const origins = getWordOrigins(sessionId);
  // One reading is enough whose source has the same origin key as a known account. What was read
  // on other sites has no say.
  const { knownAt } = knownAccountsOf(agent, origins, ownersWords);
  // The titles of all tabs stand in every chat, whoever has opened them.
  return origins.readings.some(({ source }) => !source.endsWith(titleOnly) && knownAt.has(originKeyOf(source)));
}

const crossProjectNote: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const note = actionText(action, "note", "content", "text", "summary").trim();
  const wanted = actionText(action, "targetProjectName", "targetProject", "projectId", "projectName", "name", "target").trim();
  if (!note || !wanted) return '⚠️ cross_project_note needs a "note" and the "projectName" that it is for.';
  const { projects } = await projectHub.refreshFromDisk();
  // The open project counts here as well: of two with the same name, a note goes to the one that
  // isn't open.
  const project = findProject(projects, wanted, task.project);
  if (!project && !actionFlag(action, "isNewProject")) {
    // Nothing is written yet. A mistyped name would otherwise begin a draft nobody wanted, so the
    // model has to ask for one with isNewProject.
    return `${unknownProject(wanted, projects, task)}\nFor one that doesn't exist yet, the same step with "isNewProject":true begins a draft.`;
  }
  signal.throwIfAborted();
  // A project that was found is passed by its id, so that the hub needn't choose between two of
  // the same name. Only for a new draft does the name go as it was written.
  const routed = await projectHub.routeCrossProjectNote({
    targetProjectName: project?.id ?? wanted, note, fromProjectName: task.project?.name, category: actionText(action, "category") || undefined,
  });
  if (!routed.ok) return { outcome: "failed", text: `❌ The note was not left: ${routed.error}` };
  const { name } = routed.targetProject;
  logActivity(action.tool, `Left a note for project "${name}"`);
  return `✅ The note waits in the inbox of ${routed.createdAsDraft ? "the new draft " : ""}"${name}".`;
};

const noProject = { outcome: "failed", text: '⚠️ No project is open. "open_project" opens one, and "create_coding_project" makes one.' } as const;

/**
 * Takes the milestones as they stand in the master plan now, removes the dropped ones, merges the
 * newly planned ones, saves the list and only then has the plans compiled.
 */
const compileThreePlans: ExtendedTool = async (action, { logActivity, signal, task }) => {
  if (!task.project) return noProject;
  const { id } = task.project;
  signal.throwIfAborted();
  const [milestones, dropped] = [stepsSchema.parse(action["milestones"]), stepsSchema.parse(action["dropped"])];
  // Also where none are named: he may have changed them by hand.
  const project = await withMilestonesNow(id);
  // Dropping comes before planning: a step that stands in both lists loses its known entry and
  // comes back as a newly planned one.
  const kept = withoutDropped(project?.checklist ?? [], dropped);
  // With no milestones named, the list is left as it is. Merging an empty plan would throw out the
  // usual steps that nobody has touched yet.
  const planned = project && milestones.length > 0 ? withNewMilestones(kept, milestones, await readMasterPlan(project)) : kept;
  // Has to be saved before the plans are compiled, because that call gets only the id and not the
  // list.
  if (milestones.length + dropped.length > 0) await projectHub.updateProjectChecklist(id, planned);
  signal.throwIfAborted();
  const { ok, message, filesUpdated } = await projectHub.compileThreeSsotPlans(id);
  logActivity(action.tool, message, { status: ok ? "completed" : "failed" });
  const written = filesUpdated.length > 0 ? ` Written so far: ${filesUpdated.join(", ")}.` : "";
  if (!ok) return { outcome: "failed", text: `❌ ${message}${written}` };
  // withoutDropped serves here to find the rest: with "Menu" planned and "Send the invoice" still
  // pending from before, only the invoice is named to the model. Done steps are left out, as they
  // need no decision.
  const others = milestones.length > 0 ? withoutDropped(planned, milestones).filter(({ status }) => status !== "done") : [];
  return `✅ ${message}${others.length > 0 ? ` Among the milestones are still: ${JSON.stringify(others.map(({ step }) => step))}. What the user no longer wants goes out with "dropped".` : ""}`;
};

const clipWebResearch: ExtendedTool = async (action, { getCurrentUrl, logActivity, signal, task }) => {
  if (!task.project) return noProject;
  const title = actionText(action, "title").trim();
  signal.throwIfAborted();
  // The address falls back to the page in front, so research copied from elsewhere has to bring
  // its own url.
  const { ok, message } = await projectHub.clipWebResearchToProject({
    projectId: task.project.id, title, url: actionText(action, "url") || getCurrentUrl(), content: actionText(action, "content"),
  });
  if (!ok) return { outcome: "failed", text: `❌ ${message}` };
  // With an empty title the inner expression gives "", so the log has no empty quotation marks.
  logActivity(action.tool, `Kept research${title && ` "${title}"`} for "${task.project.name}"`);
  return `✅ It stands in the RESEARCH.md of "${task.project.name}".`;
};

const captureBrowserReference: ExtendedTool = async (action, { agent, getCurrentTitle, getCurrentUrl, logActivity, signal, task }) => {
  if (!task.project) return noProject;
  // The title also becomes the file's name, so it falls back to the tab's title and then to its
  // address.
  const title = actionText(action, "title").trim() || getCurrentTitle() || getCurrentUrl();
  const dataUrl = await takePicture(agent);
  if (!dataUrl) return { outcome: "failed", text: "❌ The page in front gives no picture. Read it first, then try again." };
  // The picture is taken before this check, so a task that was stopped meanwhile stores nothing.
  signal.throwIfAborted();
  // From "data:image/jpeg;base64,…" this cuts out places 5 to 15, "image/jpeg", which makes the
  // file a .jpg; whatever else comes out gets .png.
  const mimeType = dataUrl.slice("data:".length, dataUrl.indexOf(";"));
  const added = await projectHub.addReferenceAssetToProject({
    projectId: task.project.id, title, mediaType: "webpage", mimeType, dataUrl, userNotes: actionText(action, "note") || undefined,
    fileName: `${title}.${mimeType === "image/jpeg" ? "jpg" : "png"}`, sourceUrl: getCurrentUrl(),
  });
  if (!added.ok) return { outcome: "failed", text: `❌ The picture was not kept: ${added.error}` };
  const { relativePath, aiExtractedSpec } = added.asset;
  logActivity(action.tool, `Kept "${title}" as a reference for "${task.project.name}"`);
  const kept = `✅ "${title}" is kept in ${relativePath}.`;
  // Without Gemini's answer, the rest is what can be said of any page.
  if (!aiExtractedSpec?.apiOrSchemaNotes) return `${kept} No model has described the picture: that needs a working key for Gemini in the settings.`;
  // The description is drawn from a page, so it goes to the model as outside output with the
  // page's address and not as the program's own words.
  return `${kept}\n${asOutsideOutput(JSON.stringify(aiExtractedSpec), getCurrentUrl(), task)}`;
};

const enqueueArchitectureDecision: ExtendedTool = async (action, { logActivity, signal, task }) => {
  const question = actionText(action, "question").trim();
  const [optionA, optionB] = [labelOf(action["optionA"]), labelOf(action["optionB"])];
  if (!question || !optionA || !optionB) return '⚠️ enqueue_architecture_decision needs a "question", an "optionA" and an "optionB".';
  signal.throwIfAborted();
  const recommended = actionText(action, "recommendedOption").trim();
  // "b", "Option B", "option_b" and the label of the second option choose B. Anything else, also a
  // blank, falls to A, so there is a choice to work on with.
  const recommendedOption = /^(?:option[ _]?)?b$/i.test(recommended) || isSameName(recommended, optionB) ? "B" : "A";
  const decision = await projectHub.enqueueArchitectureDecision({
    projectId: task.project?.id, question, contextSummary: actionText(action, "contextSummary"), recommendedOption,
    optionA: { label: optionA }, optionB: { label: optionB },
  });
  // No project is checked for beforehand: the id may be undefined, and an empty answer from the
  // hub is reported as no project being open.
  if (!decision) return noProject;
  logActivity(action.tool, `Left a choice to the owner: ${question}`);
  return `✅ The owner finds the question in the tab "Coding". Until he has chosen, work on with "${recommendedOption === "A" ? optionA : optionB}".`;
};

function labelOf(option: unknown): string {
  // Object() turns null and undefined into an empty object, so a missing option gives "" and not
  // an error. Both "SQL" and {"label":"SQL"} give "SQL".
  const { label } = Object(option) as { label?: unknown };
  return String(typeof option === "string" ? option : (label ?? "")).trim();
}

function noteNames(projects: readonly ProjectRecord[], { sessionId }: TaskFacts): void {
  const names = namesByOthers(projects);
  // Nothing is noted for an empty list; otherwise, listing nothing but the owner's own projects
  // would already mark the chat as having read outside text.
  if (names.length > 0) noteOutsideWords(sessionId, "the names of projects", names.join("\n"));
}

function saysWords(text: string, name: string): boolean {
  // The spaces at both ends make it match whole words in their order: " steam cleaning " doesn't
  // hold " tea ".
  return ` ${wordsIn(text).join(" ")} `.includes(` ${wordsIn(name).join(" ")} `);
}

function unknownProject(wanted: string, projects: readonly ProjectRecord[], task: TaskFacts): string {
  // The answer lists every project, so their names are noted here too, whichever step has failed
  // to find its own.
  noteNames(projects, task);
  // Several matches and none need different advice: with several, repeating the name can't help,
  // but the folder can.
  const problem = projectsMeant(projects, wanted).length > 0 ? `Several projects can be meant by "${wanted}": name the folder` : `No project is called "${wanted}"`;
  return `⚠️ ${problem}. The projects are:\n${describeAll(projects, task.project) || "none"}`;
}

function nameIn(action: AgentAction): string {
  return actionText(action, "projectId", "projectName", "name", "title", "target").trim();
}

/** Of several that are called so, such as the "Website" of two companies, only the one that isn't open can be meant. */
function findProject(projects: readonly ProjectRecord[], wanted: string, open: ProjectRecord | null): ProjectRecord | undefined {
  const path = normalizeProjectPath(wanted);
  // An id or a folder is exact, so it wins over any likeness of names, and it may also lead to the
  // project that is already open.
  const known = projects.find((project) => project.id === wanted || normalizeProjectPath(project.path) === path);
  const meant = projectsMeant(projects, wanted);
  // With /oak/web open, "web" leaves only /elm/web. With three of that name, two remain and the
  // result is undefined. A single match is kept even if it is the open one.
  const [only, ...others] = meant.length > 1 ? meant.filter(({ id }) => id !== open?.id) : meant;
  return known ?? (others.length === 0 ? only : undefined);
}

function describeAll(projects: readonly ProjectRecord[], open: ProjectRecord | null): string {
  return projects.map((project) => `• ${describe(project, open)}`).join("\n");
}

function describe(project: ProjectRecord, open: ProjectRecord | null): string {
  const { id, path, status } = project;
  // Steps that have just switched pass the project itself as the open one, because task.project
  // may still be the earlier one; it then reads "open now" and not its status.
  const isActive = open?.id === id;
  return `"${nameWithCompany(project)}" in ${path || "no folder"}, ${isActive ? "open now" : status}`;
}

export const projectTools: HandlersOf<typeof projectToolFacts> = {
  list_projects: listProjects,
  open_project: openProject,
  create_coding_project: createCodingProject,
  cross_project_note: crossProjectNote,
  compile_three_plans: compileThreePlans,
  clip_web_research: clipWebResearch,
  capture_browser_reference: captureBrowserReference,
  enqueue_architecture_decision: enqueueArchitectureDecision,
};
