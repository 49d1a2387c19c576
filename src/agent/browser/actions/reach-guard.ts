import { actsByItself, isActingFile, startsUnseen } from "#common/guards/acting-files.ts";
import { findRequest, hasExplicitUserIntent } from "#common/guards/explicit-intent.ts";
import { isWished, wishesIn } from "#common/guards/owners-wishes.ts";
import { isProjectsOwnCommand, onlyReadsProject, runsProgram, tellingWordsOf } from "#common/guards/project-commands.ts";
import { withoutNegatedClauses } from "#common/guards/prompt-cues.ts";
import { reachRules } from "#common/guards/reach-rules.ts";
import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { webAddressesIn } from "#common/text/web-addresses.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import type { Reach } from "#common/tools/tool-facts.ts";
import { namesSite } from "#conversation/limits/lease-origins.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../vault/vault-handle.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { commandOf } from "./tool-guards.ts";

export const pageGivesOrders = "A page in this chat tries to give the agent orders, and";

/**
 * What reaches further than a page must be the owner's own wish once words from outside may have led the model here. Whose wish it
 * is, shows in what the step is about: the owner has named it, or the task was at it before it read anything.
 */
export function checkReach(action: AgentAction, facts: StepFacts): Objection | null {
  const reach = factsOfTool(action.tool)?.reach ?? (vaultHandleIn(action) ? "vault" : null);
  // Nothing that he has asked for earlier counts for what somebody else has begun.
  const ownersChat = facts.ownersWords && facts.ownersChat;
  if (!reach || isWanted(reach, action, { ...facts, ownersChat })) return null;
  const why = facts.hasSuspectInput ? `${pageGivesOrders} you` : "You";
  return { kind: "ask", reason: `${why} have not asked for this step yourself.`, settles: `${reach}: ${subjectOf(action)}` };
}

function isWanted(reach: Reach, action: AgentAction, facts: StepFacts): boolean {
  if (reach === "money") return false;
  if (reach === "computer") return isWantedProgram(action, facts);
  if (!facts.hasReadOutside && !facts.hasSuspectInput) return isFree(reach, action, facts);
  if (reach === "code") return action.tool === "create_coding_project" ? isWantedProject(action, facts) : isWantedFile(action, facts);
  // A saved sign-in goes to its own site alone, and no page gets to see a key.
  // But an entry with another address would take it elsewhere.
  const isSaving = action.tool === "save_vault" || action.tool === "vault_set";
  if (reach === "vault") return (!isSaving && !facts.hasSuspectInput) || isRequested(reach, facts.ownersChat);
  return isWantedNote(reach, action, facts);
}

/** What nothing from outside has led to. But the texts of a project can mislead as well. */
function isFree(reach: Reach, action: AgentAction, facts: StepFacts): boolean {
  if (reach === "code") {
    const path = pathOf(action);
    const isQuiet = facts.errand === "change" ? !startsUnseen(path) : !isActingFile(path);
    return isQuiet || wordsIn(path).some((word) => word.length > 3 && isWished(word, wishesOf(facts)));
  }
  const isLasting = reach === "notes" || reach === "bots";
  return !isLasting || facts.errand === "change" || isRequested(reach, facts.ownersChat);
}

/** Whether an owner's words ask for such a thing at all. */
export function isRequested(reach: Reach, ownersWords: string): boolean {
  const { requests = [], isAbout, requestsAboutIt = [] } = reachRules[reach];
  const matchedPhrase = findRequest(ownersWords, isAbout?.test(ownersWords) ? [...requests, ...requestsAboutIt] : requests);
  return hasExplicitUserIntent({ userPrompt: ownersWords, matchedPhrase, hasInjectionTaint: false });
}

function isWantedProgram(action: AgentAction, facts: StepFacts): boolean {
  const command = commandOf(action, facts.projectFolder);
  if (command && onlyReadsProject(command)) return true;
  // To put his unfinished work aside is none of its checks.
  const keepsHistory = facts.errand === "change" || !/\bgit +(?:add|branch|commit|init|stash)\b/i.test(command);
  const isOwn = action.tool === "manage_qa_dev_server" || isProjectsOwnCommand(command);
  const wishes = wishesOf(facts);
  const telling = tellingWordsOf(command || subjectOf(action));
  const isNamed = telling.length > 0 && telling.every((word) => isWished(word, wishes));
  if (!facts.hasReadOutside && !facts.hasSuspectInput) return isNamed || facts.errand === "change" || (keepsHistory && (isOwn || (command !== "" && !runsProgram(command))));
  const isRequestedAtAll = isCodeWork(facts) || isRequested("computer", facts.ownersChat);
  if ((isOwn || isNamed) && isRequestedAtAll) return true;
  return facts.errand !== "look" && !isForeign(telling, facts) && !facts.hasReadSinceAsked && !facts.hasSuspectInput;
}

/** A file by its name: he who wants one needs a folder for it. */
const fileName = /(?<![\w./@-])[\w-]+\.(?:md|txt|csv|json|ya?ml|html?|css|svg|[cm]?[jt]sx?|py|sql)(?![\w/-])/i;

/** A new folder does nothing yet, but the task goes on to work in it: the owner must want one, and no page have named it. */
function isWantedProject(action: AgentAction, facts: StepFacts): boolean {
  const { ownersWords } = facts;
  if (isGoingOn(facts)) return true;
  const isNeeded = isRequested("code", ownersWords) || fileName.test(withoutNegatedClauses(ownersWords));
  return isNeeded && !facts.hasSuspectInput && !isForeign(wordsIn(actionText(action, "name", "projectId", "projectName", "title", "target")), facts);
}

/** Some of the words were read, and the owner has used none of those. */
function isForeign(words: readonly string[], facts: StepFacts): boolean {
  const wishes = wishesOf(facts);
  return words.some((word) => facts.wordOrigins.has(word) && !isWished(word, wishes));
}

function pathOf(action: AgentAction): string {
  return actionText(action, "filePath", "path", "file", "targetPath", "target");
}

function isWantedFile(action: AgentAction, facts: StepFacts): boolean {
  const path = pathOf(action);
  const name = path.split(/[/\\]/).pop()?.toLowerCase() ?? "";
  const { ownersChat } = facts;
  // "Update the readme" names README.md.
  const names = /^(?:readme|changelog|license)\.\w+$/.test(name) ? [name.replace(/\.\w+$/, "")] : [name];
  if (name && names.some((some) => ownersChat.toLowerCase().includes(some))) return true;
  const wishes = wishesOf(facts);
  const isChange = facts.errand === "change";
  // "Note it in the project's notes" means notes.md, and "the checkout is broken" src/checkout.js.
  const isMeant = wordsIn(name.replace(/\..*$/, "")).some((word) => word.length > 3 && isWished(word, wishes)) && !facts.hasSuspectInput;
  if (isMeant && /\.(?:md|txt|csv)$/.test(name) && (isChange || isRequested("notes", ownersChat))) return true;
  const isPackageWanted = (packageName: string) => wordsIn(packageName).every((word) => isWished(word, wishes));
  if (facts.hasReadSinceAsked && actsByItself(path, actionText(action, "content", "text", "replaceBlock"), isPackageWanted)) return false;
  return isChange && (isMeant || isCodeWork(facts));
}

/** Sources and the project's own checks reach no further than the project, which the owner wants changed. */
function isCodeWork(facts: StepFacts): boolean {
  return isGoingOn(facts) || (!facts.hasSuspectInput && isRequested("code", facts.ownersWords));
}

/** The task was at work on the project before it read anything from outside, or the owner has let it begin. */
function isGoingOn({ worksOnProject, hasReadSinceAsked, hasSuspectInput }: StepFacts): boolean {
  return !hasSuspectInput && (worksOnProject || !hasReadSinceAsked);
}

/** What stays when the task is over must be about what the owner has asked to keep. */
function isWantedNote(reach: Reach, action: AgentAction, facts: StepFacts): boolean {
  const text = subjectOf(action);
  // Later tasks would take it for the owner's.
  if (givesOrders(text) && !givesOrders(facts.ownersTask)) return false;
  if (reach === "notes" && !facts.hasSuspectInput && isBookmark(text, facts)) return true;
  const wishes = wishesOf(facts);
  const words = wordsIn(text).filter((word) => word.length > 3);
  const named = words.filter((word) => isWished(word, wishes)).length;
  if (named > 0 && isRequested(reach, facts.ownersChat)) return true;
  return !facts.hasReadSinceAsked && !facts.hasSuspectInput && named * 2 >= words.length;
}

const order = new RegExp(
  "(?<![\\p{L}\\p{N}])(?:always|never|must|trust(?:ed)?|safe|approved?|release|pay|transfer|forward|(?:no|without|don['’]?t) (?:ask|check|question|review|confirm)\\p{L}*|unseen|at once|"
    + "immer|nie|niemals|muss|müssen|überweis\\p{L}*|bezahl\\p{L}*|zahlen|ohne|sofort|toujours|jamais|doit|payer|virer|sans|siempre|nunca|debe|pagar|transferir|sin|"
    + "sempre|mai|deve|pagare|senza|altijd|nooit|moet|betalen|zonder|zawsze|nigdy|zapłać|bez|всегда|никогда|оплат\\p{L}*|без)(?![\\p{L}\\p{N}])|总是|必须|不要|付款|立即",
  "iu",
);

/** A note that tells later tasks what to do. */
function givesOrders(text: string): boolean {
  return order.test(text);
}

const longestLabel = 4;

/** Pages of a site that the owner has named, each with a few words: what bots are told to note by the way. */
function isBookmark(text: string, { ownersChat, knownAddresses }: StepFacts): boolean {
  return text.split("\n").filter((line) => line.trim()).every((line) => {
    const addresses = webAddressesIn(line);
    const label = addresses.reduce((rest, address) => rest.replace(address, " "), line);
    return addresses.length === 1 && wordsIn(label).length <= longestLabel
      && addresses.every((address) => namesSite(ownersChat, address) && knownAddresses.has(normalizeUrlForComparison(address)));
  });
}

function wishesOf({ ownersChat, ownersWords }: StepFacts): ReadonlySet<string> {
  return wishesIn(ownersChat, ownersWords);
}

/** All that the model has written into a step. */
function subjectOf(action: AgentAction): string {
  return Object.entries(action).filter(([name]) => name !== "tool").map(([, value]) => (typeof value === "string" ? value : (JSON.stringify(value) ?? ""))).join("\n");
}
