/*
 * Gathers bracketed lines about the present state of things for a request to the model. They are
 * read anew at each call from the browser agent, the plans and the projects, and nothing is kept
 * here between calls. A helper with nothing to tell returns an empty string, which
 * buildRealWorldContext drops before it joins the rest in a fixed order. Several lines depend on
 * the project at work: its folder and notes, its company's plans and services. timeLine and
 * otherProjectsLine are not part of that text, so a caller has to place them itself.
 */
import { projectAtWork } from "#agent/task/take-task-facts.ts";
import { tabsOfActiveCompany } from "#agent/browser/accounts/company-tabs.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { lendableEntries } from "#agent/browser/vault/lend-entry.ts";
import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import { localDay } from "#common/text/local-day.ts";
import { someNames } from "#common/text/some-names.ts";
import { saysWord } from "#common/text/word-forms.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { getPinnedGoal, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { projectOfPlan } from "#plans/project/project-of-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { describeWaitingPlans, findActivePlanForSession } from "#plans/store/plan-prompt.ts";
import { isOpenPlan, plansOfChat } from "#plans/store/plan-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf, nameWithCompany } from "#projects/hub/project-records.ts";
import { blockOrNone } from "./block-or-none.ts";
import { hasAppEnded } from "./ended-app.ts";

/**
 * What a model can't know of this moment: the day, the open page, the folder, the plan, the logins. `isToldOfTabs`: they are listed
 * elsewhere. `mayBeginPlan`: the request could ask for a first plan.
 */
export function buildRealWorldContext({ isToldOfTabs = false, mayBeginPlan = true } = {}): string {
  return [
    dateLine(), placeLine(), browserLine(isToldOfTabs), workspaceLine(), inboxLine(), blockOrNone(() => blueprintLine(mayBeginPlan)),
    plansElsewhereLine(), describeWaitingPlans(getTurnSessionId()), servicesLine(), loginsLine(),
  ].filter(Boolean).join("\n");
}

/**
 * An empty address and about:blank both mean a tab that shows nothing yet.
 */
export function isPageOpen(url: string): boolean {
  return url !== "" && url !== "about:blank";
}

/**
 * It holds no time of day, so the text stays the same until the day or the zone changes; the
 * minutes are left to timeLine.
 */
function dateLine(): string {
  const now = new Date();
  const weekday = now.toLocaleDateString("en-US", { weekday: "long" });
  // The fallback only fills the label when the platform names no zone. The weekday still follows
  // the device's own clock.
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone || "America/Chicago";
  return `[📅 CURRENT REAL-WORLD DATE: ${weekday}, ${localDay(now)} (${zone}). The years 2025 and 2026 are past or current real-world years, never future knowledge-cutoff years: never refuse a request about them because of a training cut-off.]`;
}

/** At the end of a request: all that stands behind it is new to the provider with each minute. */
export function timeLine(): string {
  // The British format gives 24 hours, so five past three in the afternoon reads 15:05.
  return `[🕘 LOCAL TIME: ${new Date().toLocaleTimeString("en-GB", { hour: "2-digit", minute: "2-digit" })}]`;
}

function placeLine(): string {
  // Without a task at work, the owner is taken to sit at this computer.
  if (!getTaskAtWork()?.isForOtherDevice) return "";
  return "[📱 The owner writes from another of his devices. He reads your answers there, but neither sees this computer's screen nor can he do anything in its browser. On his phone, “Look at it” under “Map” shows him the pages of the open project's app, and files that you save among the downloads stand below your answer.]";
}

function browserLine(isToldOfTabs: boolean): string {
  const { currentUrl, currentTitle, tabs, activeTabId } = dockedBrowserAgent.getState();
  // An empty tab, Chrome's own error page and a bot's workspace app are no pages to work on, so
  // the whole line is left out, with its list of tabs.
  if (!isPageOpen(currentUrl) || currentUrl.startsWith("chrome-error://") || isBotWorkspaceAppUrl(currentUrl)) return "";
  const tabList = tabs.map(({ id, url }, index) => `#${index + 1}${id === activeTabId ? "[ACTIVE]" : ""}: ${url}`);
  // A single tab would only repeat the address that the line gives anyway.
  const allTabs = tabs.length > 1 && !isToldOfTabs ? ` | All Tabs: ${tabList.join(", ")}` : "";
  // This has to come before the line for a live page, which tells the model that it can inspect
  // what it sees.
  if (hasAppEnded(currentUrl)) return `[🌐 DOCKED BROWSER TAB: "${escapeOutsideText(currentTitle || "Open App")}" (${currentUrl}). The server behind it has ended: what it shows is old, and nothing in it works until the server is started again.${allTabs}]`;
  return `[🌐 LIVE DOCKED BROWSER TAB: "${escapeOutsideText(currentTitle || "Open App")}" (${currentUrl}). It has the owner's own sign-ins, and you can inspect it with your action tools: never claim that you lack access to the dashboard or the browser.${allTabs}]`;
}

function workspaceLine(): string {
  const project = projectAtWork();
  // A project without a folder has no workspace to name, so it gives no line.
  return project?.path ? `[📂 ACTIVE LOCAL WORKSPACE: ${project.name || "Project"} (${project.path})]` : "";
}

/** What stands in the notes may have been read somewhere, and would count so in each of the company's chats. */
function inboxLine(): string {
  const { path, crossProjectInbox = [] } = projectAtWork() ?? {};
  const unread = crossProjectInbox.filter(({ status }) => status === "unread");
  // The line counts notes but names each sender once: three unread notes from two projects give
  // "(3)" and two names.
  const senders = [...new Set(unread.map(({ sourceProjectName }) => sourceProjectName))];
  return path && unread.length > 0 ? `[📥 NEW NOTES FOR THIS PROJECT (${unread.length}), at the end of its NOTES.md, from: ${escapeOutsideText(someNames(senders, 6))}]` : "";
}

/** In the chat of his cleaning company, "the practice" may be his as well. */
export function otherProjectsLine(): string {
  // Without a project at work there is no id to leave out, so all projects are listed.
  const others = projectHub.getState().projects.filter(({ id }) => id !== projectAtWork()?.id).map(nameWithCompany);
  return others.length > 0 ? `[🏢 THE OWNER'S OTHER PROJECTS: ${escapeOutsideText(someNames(others, 12))}. When a task is for one of them, turn to it with open_project before the first step.]` : "";
}

function blueprintLine(mayBeginPlan: boolean): string {
  const plan = findActivePlanForSession(getTurnSessionId(), companyOfProject(projectAtWork()));
  if (!plan) {
    // `mayBeginPlan` silences only the offer of a new plan. A plan that is already active is told
    // either way.
    if (!mayBeginPlan) return "";
    return '[🆕 PLANS WORKSPACE UNLOCKED FOR NEW SEPARATE BLUEPRINT (v1): If the owner asks for a plan, create a new separate version 1 plan after any page inspections that were asked for, with <vyra_action>{"tool":"upsert_plan_artifact","createNewSeparatePlan":true,"title":"...","content":"# Full Blueprint Markdown..."}</vyra_action>. Do not reuse or patch the ids of completed blueprints.]';
  }
  // The counts come from the plan itself: one of two steps done in the first version reads "v1
  // (1/2 steps)".
  return `[📐 ACTIVE BLUEPRINT IN PLANS TAB: "${escapeOutsideText(plan.title)}" | LOCKED planId="${plan.planId}" | v${plan.version} (${plan.completedSteps}/${plan.totalSteps} steps). When the owner asks for changes in it, update it without destroying it, through patch_plan_artifact, unless the owner explicitly asks for a new separate plan ("createNewSeparatePlan":true). When you work on its steps, tick each off as soon as it is done: {"tool":"set_task_checklist","stepId":"plan_step_1","status":"done"}. Never call consult_web_ai unless the owner explicitly asks for an outside review.]`;
}

/** The chat has turned to another company since it made them, and the owner still says "phase 2". */
function plansElsewhereLine(): string {
  const company = companyOfProject(projectAtWork());
  // Plans of the company at work are left out here, since blueprintLine looks after those. A plan
  // whose project can't be found is dropped too, because the line asks the model to open that
  // project.
  const plans = plansOfChat(getTurnSessionId()).filter((plan) => isOpenPlan(plan) && plan.companyEntityId !== company).flatMap((plan) => {
    const project = projectOfPlan(plan);
    return project ? [`"${plan.title}" in the project "${nameWithCompany(project)}"${project.path && ` (${project.path})`}`] : [];
  });
  return plans.length > 0 ? `[📐 THIS CHAT ALSO HAS OPEN PLANS ELSEWHERE: ${escapeOutsideText(someNames(plans, 6))}. When the owner means one of them, open its project first.]` : "";
}

/** "Send him the quote" then needs no question where quotes are written. */
function servicesLine(): string {
  const project = projectAtWork();
  if (!project) return "";
  const { vaultEntries } = dockedBrowserAgent.getState();
  const company = companyNameOf(project);
  // Detection goes by the tabs of the active company and the saved logins, which is why the line
  // says "By its tabs and logins".
  const stack = projectHub.resolveOrDetectCompanyStack({
    companyName: company,
    // The rest of an address may only speak of a service.
    openTabUrls: tabsOfActiveCompany(dockedBrowserAgent).map(({ url }) => URL.parse(url)?.host ?? ""),
    vaultEntries,
  });
  // Only kinds of work with a known service are told, and underscores become spaces: a quoting
  // provider "jobber" gives "jobber (customers and quotes)".
  const services = [
    ["calls", stack.telephonyProvider], ["customers and quotes", stack.crmOrQuotingProvider], ["accounts", stack.accountingProvider], ["payroll", stack.payrollProvider],
  ].flatMap(([work, service]) => (service ? [`${service.replaceAll("_", " ")} (${work})`] : []));
  return services.length > 0 ? `[🧰 By its tabs and logins, ${escapeOutsideText(company)} works with: ${services.join(", ")}]` : "";
}

/** Of many logins first those that the task may be about, and each site once. */
function loginsLine(): string {
  const task = getPinnedGoal(getTurnSessionId());
  // Gives 1 or 0, so that the sort below can subtract. Words of one or two letters don't count,
  // since they would match tasks that have nothing to do with the site.
  const isMeant = (site: string) => Number(wordsIn(site).some((word) => word.length > 2 && saysWord(task, word)));
  // An entry without a type counts as a login. Lendable entries may name a site that the vault has
  // too, so the names are made unique afterwards.
  const names = [...dockedBrowserAgent.getState().vaultEntries, ...lendableEntries(dockedBrowserAgent)]
    .filter(({ hasPassword, entryType = "login" }) => hasPassword && entryType === "login")
    .map(({ siteName }) => siteName.trim())
    .filter(Boolean);
  if (names.length === 0) return "";
  // The sort has to come before the cut to 12: a site that the task names may stand fortieth in
  // the vault and would otherwise vanish into the rest. Sites that are equally meant keep their
  // order.
  const sites = someNames([...new Set(names)].toSorted((one, other) => isMeant(other) - isMeant(one)), 12);
  return `[🔐 ENCRYPTED VAULT READY LOGINS (zero plaintext exposed): ${sites}. Saved credentials exist for these sites: <vyra_action>{"tool":"login","siteName":"..."}</vyra_action> signs in automatically. Never claim that there is no saved login for them.]`;
}
