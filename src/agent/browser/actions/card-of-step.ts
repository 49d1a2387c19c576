import type { ApprovalCard } from "#common/guards/approvals/approval-card.ts";
import { findSums, largestSum } from "#common/guards/approvals/sums.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { shorten } from "#common/text/shorten.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { toolInWords } from "#common/tools/step-in-words.ts";
import { actionFlag, actionText, parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { isPaste } from "../page/copied-text.ts";
import { vaultHandleIn } from "../vault/vault-handle.ts";
import { changedLines, changeInWords } from "./change-in-words.ts";
import { detailsOf, entriesSentBy, sayEnvKey } from "./describe-step.ts";
import { wrongAccountOf } from "./guards/account-guard.ts";
import { homeDetailsIn } from "./guards/home-guard.ts";
import { mayBeOthersForm } from "./guards/sign-in-form.ts";
import type { Question, StepFacts } from "./guards/step-guards.ts";

const longestQuote = 60;

/** The step in one plain sentence, made of its facts alone. */
interface Plain {
  says: string;
  /** Whom or what it concerns: the row of a list, the folder of a command. */
  about?: string;
  /** So short that it belongs into the sentence. */
  beside?: string;
  content?: string;
  isCode?: boolean;
  yes?: string;
}

/**
 * What the owner reads first of a question. A second look's sentence leads, and what the step does by itself stays beside it. `project`: the one
 * that the task belongs to.
 */
export function cardOfStep(action: AgentAction, facts: StepFacts, { deed = "", reason, sends = "", letter = "", programs }: Question, project = ""): ApprovalCard {
  if (programs) return { headline: deed, facts: [], why: reason, content: "", isCode: false, yes: "Yes, run them" };
  const { says, about = "", beside = "", content = "", isCode = false, yes = "Yes, do it" } = sayPlainly(action, facts);
  // Where a sentence says what happens, the address that it goes to is for the details.
  const reasons = reason.split("\n").filter((line) => !(deed && line === sends));
  return {
    headline: deed || [says, beside && !says.includes(named(beside)) && `next to ${named(beside)}`].filter(Boolean).join(" "),
    facts: [deed && says, deed && beside, about, Object.hasOwn(browserToolFacts, action.tool) ? "" : project].filter(Boolean),
    why: [wrongAccountOf(action, facts), ...reasons].filter(Boolean).join("\n"),
    content: content || letter || entriesToRead(action, facts, deed !== ""),
    isCode, yes,
  };
}

/** The name of a button that shows only a sign: "🗑 · Delete". */
function withoutSigns(button: string): string {
  return button.split(" · ").filter((part) => /[\p{L}\p{N}]/u.test(part)).join(" · ") || button;
}

/** "Send" alone doesn't say what. Where a sentence does, only what is too long for one is left to read. */
function entriesToRead(action: AgentAction, facts: StepFacts, isSaid: boolean): string {
  const entries = entriesSentBy(action, facts);
  return isSaid && entries.split("\n").every((line) => line.length <= longestQuote) ? "" : entries;
}

/** Both ends of a name: what it is about may stand at either. */
function named(text: string, longest = 60): string {
  const line = text.replace(/\s+/g, " ").trim();
  return `“${middleCut(line, { head: longest - 20, tail: 20, note: () => " … " })}”`;
}

function sayPlainly(action: AgentAction, facts: StepFacts): Plain {
  const { element } = facts;
  const target = element.label || element.beside || actionText(action, "target");
  switch (action.tool) {
    case "login":
    case "vault_auto_login":
      return { says: `Sign in to ${named(actionText(action, "siteName", "query", "url") || facts.currentUrl)} with your saved password`, about: mayBeOthersForm(action, facts) ? `In the form at ${shorten(facts.currentUrl.replace(/^https?:\/\//, ""), 60)}` : "", yes: "Yes, sign in" };
    case "get_vault_secret":
    case "vault_get":
      return { says: `Use your saved secret ${named(actionText(action, "siteName", "query", "title", "url"))}`, about: "The agent doesn't get to see it", yes: "Yes, use it" };
    case "click":
      return { says: `${actionFlag(action, "double") ? "Double-click" : "Press"} ${named(withoutSigns(element.button) || target || actionText(action, "text"))}${sumOf(facts)}`, ...placeOf(facts) };
    case "press_key": {
      const key = actionText(action, "key", "text", "target");
      return { says: element.button ? `Press ${named(withoutSigns(element.button))}${sumOf(facts)}` : `Press the key ${key}`, ...placeOf(facts) };
    }
    case "type":
      return sayTyping(action, target, facts);
    case "select":
      return { says: `Choose ${named(actionText(action, "text"))} in ${named(target)}`, yes: "Yes, choose it" };
    default:
      return sayElsewhere(action, facts);
  }
}

/** Whose button it is: what stands beside it, as in the row of a list, and over the page. */
function placeOf({ element: { beside, label, surroundings }, pageHeadings, currentTitle }: StepFacts): Pick<Plain, "about" | "beside"> {
  // Beside the button of a form stand the names of its fields.
  const row = beside === label || surroundings.isFilledIn ? "" : beside;
  const page = pageHeadings || currentTitle || "";
  if (row.length > longestQuote) return { about: shorten(row, 120) };
  return { ...(row && { beside: row }), ...(!row.includes(page) && { about: shorten(page, 120) }) };
}

/** The one that counts: a checkout names the price of each thing as well. */
function sumOf({ element: { button, beside, surroundings } }: StepFacts): string {
  if (findSums(button).length > 0 || !(surroundings.hasPaymentFields || surroundings.showsCard)) return "";
  const sums = findSums(`${beside}\n${surroundings.formText}\n${surroundings.prices}`);
  return sums.length > 0 ? ` for ${sums.length > 1 ? "up to " : ""}${largestSum(sums)}` : "";
}

/** Of what is only kept, and doesn't run. */
const longestContent = { head: 6000, tail: 2000 };

function sayTyping(action: AgentAction, target: string, { savedSecret }: StepFacts): Plain {
  const text = actionText(action, "text");
  const sends = actionFlag(action, "submit");
  const yes = sends ? "Yes, send it" : "Yes, write it";
  const where = `into ${named(target)}${sends ? " and send it" : ""}`;
  if (vaultHandleIn(action)) return { says: `Write your saved secret ${named(savedSecret?.siteName ?? vaultHandleIn(action))} ${where}`, yes };
  if (isPaste(action)) return { says: `Write what was copied ${where}`, yes };
  return text.length > longestQuote ? { says: `Write this ${where}`, content: text, yes } : { says: `Write “${text}” ${where}`, yes };
}

/** Beside the pages of the browser. */
function sayElsewhere(action: AgentAction, { savedSecret, service: atService }: StepFacts): Plain {
  switch (action.tool) {
    case "call_official_api": {
      const { provider, action: wanted, endpoint, query, payload } = action;
      const id = parameterText(provider);
      const service = listAddonSchemas().find((schema) => schema.addon_id === id)?.name ?? id;
      const order = parameterText(wanted ?? endpoint ?? query).replaceAll("_", " ");
      return { says: `In your ${service} account: ${order}`, content: [atService?.request ?? "", ...linesOf(payload)].filter(Boolean).join("\n") };
    }
    case "run_local_script":
    case "run_command":
      return { says: "Run this on your computer", about: inFolder(action), content: actionText(action, "command", "filePath", "target"), isCode: true, yes: "Yes, run it" };
    case "run_desktop_app_bridge":
      return { says: `Run this script in ${actionText(action, "app")}`, about: inFolder(action), content: actionText(action, "scriptContent"), isCode: true, yes: "Yes, run it" };
    case "control_smart_device": {
      const { domain, service, entityId } = action;
      const device = entityId === "all" ? `all of ${parameterText(domain)}` : parameterText(entityId).replace(/\b[a-z_]+\.(?=[a-z\d])/gi, "");
      return { says: `At your home: ${`${parameterText(service)} ${device}`.replaceAll("_", " ")}`, content: linesOf(homeDetailsIn(action)).join("\n") };
    }
    case "inject_vault_secret_to_env":
      return { says: sayEnvKey(action, savedSecret), yes: "Yes, write it" };
    case "apply_surgical_edit": {
      const [before, after] = [actionText(action, "searchBlock"), actionText(action, "replaceBlock")];
      const change = changeInWords(before, after);
      const file = `${named(actionText(action, "filePath"))}${actionFlag(action, "replaceAll") ? ", in each place" : ""}`;
      return { says: `Change ${change ? `${change} in ${file}` : file}`, content: change ? "" : middleCut(changedLines(before, after), longestContent), isCode: true, yes: "Yes, change it" };
    }
    case "open_bot_workspace_ui":
      return { says: `Write the page of your app ${named(actionText(action, "customTitle"))}`, content: middleCut(actionText(action, "customHtmlBody") || parameterText(action.stateJson), longestContent), isCode: true, yes: "Yes, write it" };
    case "write_code_file":
      return { says: `Write the file ${named(actionText(action, "filePath"))}`, content: middleCut(actionText(action, "content"), longestContent), isCode: true, yes: "Yes, write it" };
    case "upsert_plan_artifact":
    case "create_plan_artifact": {
      const text = planToRead(actionText(action, "content"));
      const title = actionText(action, "title") || (text.split("\n", 1)[0] ?? "");
      return { says: `Save the plan ${named(title)}`, content: middleCut(text.startsWith(title) ? text.slice(title.length).trim() : text, longestContent), yes: "Yes, save it" };
    }
    default: {
      const details = detailsOf(action);
      const short = details.join(", ");
      const isShort = short.length <= longestQuote && !short.includes("\n");
      return { says: toolInWords(action.tool), ...(isShort ? { about: short } : { content: middleCut(details.join("\n"), longestContent) }) };
    }
  }
}

/** As it looks on paper, without the marks of Markdown. */
function planToRead(markdown: string): string {
  return markdown.trim().replace(/^#+\s+/gm, "").replace(/^(\s*)[-*] \[ \] /gm, "$1☐ ").replace(/^(\s*)[-*] \[x\] /gim, "$1☑ ").replace(/\*\*/g, "");
}

function inFolder(action: AgentAction): string {
  const folder = actionText(action, "cwd");
  return folder && `in ${folder}`;
}

function linesOf(parameters: unknown): string[] {
  return typeof parameters === "object" && parameters !== null ? Object.entries(parameters).map(([name, value]) => `${name}: ${parameterText(value)}`) : [];
}
