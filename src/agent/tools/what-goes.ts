import { botManager } from "#bots/manager/bot-manager.ts";
import { filesLoadedBy } from "#common/guards/programs/files-run.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { plainly } from "#common/text/plainly.ts";
import { someNames } from "#common/text/some-names.ts";
import { actionFlag, actionText, parameterText } from "#conversation/protocol/agent-action.ts";
import { listHomeEntities } from "#devices/smart/home-assistant.ts";
import { applyPlanSectionOperations, mergeBlueprintMarkdown } from "#plans/blueprint/merging/blueprint-merge.ts";
import { choosePlanIdForSave, idOfPlan } from "#plans/store/changes/choose-plan.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { findPlanMeant } from "#plans/store/plan-store.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isOfCompany } from "../browser/core/agent-memories.ts";
import type { ToolStep } from "../browser/actions/tool-step.ts";
import { isOwnServer } from "../director/test-server.ts";
import { tunnelTarget } from "../ide-bridge/bridge-methods.ts";
import { botMeantBy } from "./changed-bot.ts";
import { fileChanges } from "./file-changes.ts";
import { planChangesIn } from "./plan-changes.ts";
import { outdatedNotes } from "./outdated-notes.ts";
import { openFile } from "./project-file.ts";
import { filesIn } from "./review-tools.ts";
import { tellServedFiles } from "./served-files.ts";
import { ProjectFiles } from "../browser/actions/commands/project-files.ts";
import { inShort } from "../browser/actions/commands/files-in-short.ts";
import { tellMeant } from "../browser/actions/commands/lost-outside.ts";
import { placesNamedBy } from "../browser/actions/commands/places-in-texts.ts";
import { findUnkept } from "../browser/actions/commands/removed-files.ts";
import { findTakenByCommand } from "../browser/actions/commands/taken-by-command.ts";
import { pathInProject } from "./working-folder.ts";

type Meant = Pick<ToolStep, "agent" | "action" | "task">;

const mostLines = 60;
const aboutFolder = { head: 600, tail: 200 };
const longestChange = { head: 6000, tail: 2000 };
const isProgram = /\.(?:js|jsx|lua|py|sh)$/i;
const missing = "File not found:";
/** Where the host writes a key. */
const envFiles = [".env", ".env.local"];

/** What the owner loses by a step that only says what comes: whoever looks at it would take it for an addition. */
export async function findWhatGoes(step: Meant): Promise<string[]> {
  return (await finders[step.action.tool]?.(step)) ?? [];
}

const finders: Readonly<Record<string, (step: Meant) => Promise<string[]>>> = {
  async write_code_file({ action, task }) {
    const file = await openFile(action, { getShellBridge, task }, { mayBeNew: true });
    if ("problem" in file) return [];
    const about = file.path.includes("/") && !/readme/i.test(file.path) ? file.path.replace(/[^/]*$/, "README.md") : "";
    const [said] = about && task.project ? await (await ProjectFiles.of(task.project.path)).read([about]) : [];
    return [...linesGone(`the file ${file.path}`, file.shownText, actionText(action, "content")), ...(said ? [`${about} says of that folder:\n${middleCut(said.text, aboutFolder)}`] : [])];
  },
  /** To take "// " away brings to life what stands behind it. */
  async apply_surgical_edit({ action, task }) {
    const change = await fileChanges.apply_surgical_edit(action, { getShellBridge, task });
    if ("problem" in change) return [];
    const unsaid = change.own.split("\n").filter((line) => !actionText(action, "replaceBlock").includes(line.trim()));
    return unsaid.length > 0 ? [`other lines in ${change.file.path}. Then they read:\n${middleCut(unsaid.join("\n"), longestChange)}`] : [];
  },
  /** What it opens to everybody may be another program than he means. */
  async start_app_tunnel({ agent, action, task }) {
    const address = tunnelTarget(agent, actionText(action, "url"), task.project);
    const files = await tellServedFiles(address);
    if (files) return [`only this computer reaches ${address}, which shows ${files}`];
    const isOwn = task.project ? await isOwnServer(task.project.path, address) : false;
    return [`only this computer reaches ${address}, where ${isOwn ? "the app of his project answers" : "another program than his project's app may answer"}`];
  },
  run_local_script: findTakenByCommand,
  /** The branch goes to the server with all that lies in it. */
  async git_open_pull_request({ task }) {
    const work = task.project ? await getShellBridge()?.gitListOpenWork?.({ cwd: task.project.path }).catch(() => null) : null;
    return work?.ok && work.unpushed.length > 0 ? [`not on that server yet: ${someNames(work.unpushed, mostLines)}`] : [];
  },
  /** A program that draws writes over what has the same name. */
  async run_desktop_app_bridge({ action, task }) {
    const [path, folder] = [actionText(action, "outputPath").trim(), task.project?.path ?? ""];
    const name = pathInProject(folder, path);
    const files = path && folder ? await ProjectFiles.of(folder) : null;
    const goes = files?.has(name) ? [`the project's file ${name}, in place of which it writes its own`, ...(await findUnkept([name], folder))] : [];
    // "runpy.run_path('cup.py')"
    const script = actionText(action, "scriptContent", "script", "content");
    const input = pathInProject(folder, actionText(action, "inputFilePath").trim());
    const loading = folder && script ? await (files ?? (await ProjectFiles.of(folder))).read([...filesLoadedBy(script, "inline.py"), ...(isProgram.test(input) ? [input] : [])]) : [];
    return [...goes, ...(await tellMeant(placesNamedBy(action, null), folder)), ...loading.map(({ path: file, text }) => `what ${file} says, which it runs:\n${inShort(text, longestChange)}`)];
  },
  /** "switch.relay_3" may be the alarm. */
  async control_smart_device({ action }) {
    const named: readonly string[] = parameterText(action["entityId"] ?? "").match(/[a-z\d_]+\.[a-z\d_]+/gi) ?? [];
    const known = await Promise.all([...new Set(named.map((id) => id.split(".")[0] ?? ""))].map((domain) => listHomeEntities(domain, loadSettings())));
    const entities = known.flatMap((some) => some ?? []);
    const nameOf = (id: string) => entities.find((entity) => entity.id === id)?.name || id;
    return entities.filter(({ id, name }) => name && named.includes(id)).map(({ id, name, sets }) => `${id} is "${name}" at his home${sets.length > 0 ? `, and sets ${sets.map(nameOf).join(", ")}` : ""}`);
  },
  async save_memory({ agent, action }) {
    const title = plainly(actionText(action, "title", "target", "name")).trim();
    const { companyEntityId } = agent.getActiveProjectIdentityLock();
    const known = title === "" ? undefined : agent.memories.find((memory) => plainly(memory.title).trim() === title && isOfCompany(memory, companyEntityId));
    return known && !actionText(action, "content", "text", "notes", "summary").includes(known.content) ? [`under this title, the fact "${known.content}", which goes`] : [];
  },
  async update_state_md({ action, task }) {
    const outdated = actionText(action, "replaces").trim();
    const { meant } = outdatedNotes(outdated ? (botManager.resolveTargetBot(task.botId).stateMarkdown ?? "") : "", outdated);
    return outdated ? meant.map((note) => `the note "${note.replace(/^- /, "").trim()}", which goes`) : [];
  },
  async program_bot_autonomy({ action, task }) {
    const bot = botMeantBy(action, task);
    if (typeof bot === "string") return [];
    const { routine = [], criticRules = "" } = botManager.resolveTargetBot(bot.id);
    const hasSteps = (action.checklist ?? action.autonomousChecklist) !== undefined;
    return [
      ...(hasSteps ? linesGone("its checklist", routine.join("\n"), JSON.stringify(action)) : []),
      ...(actionText(action, "criticRules") ? linesGone("its rules", criticRules, actionText(action, "criticRules")) : []),
    ];
  },
  async inject_vault_secret_to_env({ action, task }) {
    const name = actionText(action, "envKey", "name", "key").trim();
    const read = getShellBridge()?.projectReadFile;
    if (!name || !task.project || !read) return [];
    const texts = await Promise.all(envFiles.map((file) => read(task.project?.path ?? "", file).catch(() => missing)));
    const isSet = new RegExp(`^[ \\t]*(?:export[ \\t]+)?${escapePattern(name)}[ \\t]*=[ \\t]*(?!(?:''|"")?[ \\t]*$).`, "m");
    const isThere = texts.some((text) => isSet.test(text));
    return isThere ? [`another value of ${name}, which is lost: nothing else keeps it`] : [];
  },
  surgical_api_review: findToldFiles,
  consult_web_ai: findToldFiles,
  upsert_plan_artifact: findGoneFromPlan,
  patch_plan_artifact: findGoneFromPlan,
  undo_plan_update: findGoneFromPlan,
};

/** "checkout.md" may be a link to the list of customers. */
async function findToldFiles({ action, task }: Meant): Promise<string[]> {
  const named = filesIn(action);
  const files = named.length > 0 && task.project ? await ProjectFiles.of(task.project.path) : null;
  const found = (await files?.read(named)) ?? [];
  return found.map(({ path, text }) => {
    const aim = files?.links.get(path);
    return `only he has ${path}${aim ? `, which is ${aim}` : ""}, and others get to read:\n${middleCut(text, aboutFolder)}`;
  });
}

async function findGoneFromPlan({ action, task }: Meant): Promise<string[]> {
  const [planId, title] = [actionText(action, "planId"), actionText(action, "title")];
  const changes = planChangesIn(action);
  const isPatch = changes.operations.length + changes.checklistUpdates.length > 0;
  const place = { companyEntityId: companyOfProject(task.project), sessionId: task.sessionId };
  const key = action.tool === "undo_plan_update"
    ? { ...place, planId: idOfPlan(planId, place.companyEntityId, place.sessionId) || (findPlanMeant(place.companyEntityId, place.sessionId)?.planId ?? "") }
    : await choosePlanIdForSave({ ...place, planId, title, createNewSeparatePlan: actionFlag(action, "createNewSeparatePlan"), isChange: isPatch });
  const plan = await fetchPlanArtifact(key.planId, key.companyEntityId);
  const head = plan && headOf(plan);
  if (!head) return [];
  const base = { originalMarkdown: head.markdown, baseVersion: head.version, pinnedInvariants: plan.pinnedInvariants, allowSectionRemovals: actionFlag(action, "allowSectionRemovals") };
  const content = actionText(action, "content");
  const version = Math.round(Number(action.targetVersion ?? action.version)) || plan.revisions.at(-2)?.version;
  const next = action.tool === "undo_plan_update"
    ? plan.revisions.find((revision) => revision.version === version)?.markdown
    : isPatch ? applyPlanSectionOperations({ ...base, ...changes }).markdown : content && mergeBlueprintMarkdown({ ...base, stagedMarkdown: content }).markdown;
  return next ? linesGone(`the plan "${plan.title}"`, head.markdown, next) : [];
}

function linesGone(what: string, before: string, after: string): string[] {
  const sign = (line: string) => plainly(line).replaceAll(/\[[ x]\]/g, "").trim();
  const stays = sign(after);
  const gone = before.split("\n").filter((line) => sign(line) !== "" && !stays.includes(sign(line)));
  const more = gone.length > mostLines ? `\n… and ${gone.length - mostLines} more lines` : "";
  return gone.length > 0 ? [`${what}, with these lines, which go:\n${gone.slice(0, mostLines).join("\n")}${more}`] : [];
}
