/*
 * Tells what is lost or given away when an action writes notes, secrets or project settings. Each
 * map ties the tools of one family to finders, which look up what is there now and describe it in
 * sentences. An empty list means that there is nothing to tell. The finders only read: memories,
 * rules, the bot's state, the vault, env files and recent website steps.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import { escapePattern } from "#common/text/escape-pattern.ts";
import { plainly } from "#common/text/plainly.ts";
import type { knowledgeToolFacts } from "#common/tools/knowledge-tools.ts";
import type { projectToolFacts } from "#common/tools/project-tools.ts";
import type { taskToolFacts } from "#common/tools/task-tools.ts";
import type { vaultToolFacts } from "#common/tools/vault-tools.ts";
import { nameOfEntry } from "#common/vault/entry-choice.ts";
import { siteMeant } from "#common/vault/site-meant.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { recentStepsOn } from "#knowledge/playbooks/route-candidates.ts";
import { findRuleCalled } from "#knowledge/skills/domain-rule-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isOfCompany } from "../../browser/core/agent-memories.ts";
import { chooseEntryType } from "../../browser/vault/entry-type.ts";
import { outdatedNotes } from "../outdated-notes.ts";
import { memoryCalled } from "../task-tools.ts";
import { findSaved } from "../vault-tools.ts";
import { saysAll, type Finder, type FindersOf } from "./finder.ts";

/**
 * Stands in for the text of a file that can't be read. It has no "=", so the search for a set key
 * finds nothing in it.
 */
const missing = "File not found:";
/** Where the host writes a key. */
const envFiles = [".env", ".env.local"];

export const ofTasks: FindersOf<typeof taskToolFacts> = {
  set_task_checklist: saysAll,
  async save_memory({ agent, action }) {
    const title = plainly(actionText(action, "title", "target", "name")).trim();
    const { companyEntityId } = agent.getActiveProjectIdentityLock();
    // An empty title is ruled out first, as it would otherwise match a memory whose title is empty
    // too. A memory of the same title counts only if it belongs to the company that the project is
    // locked to.
    const known = title === "" ? undefined : agent.memories.find((memory) => plainly(memory.title).trim() === title && isOfCompany(memory, companyEntityId));
    // Nothing goes if the new text still holds the old one word for word: "Ships on Monday"
    // survives in "Ships on Monday, except in May".
    return known && !actionText(action, "content", "text", "notes", "summary").includes(known.content) ? [`under this title, the fact "${known.content}", which goes`] : [];
  },
  async forget_memory({ agent, action }) {
    const title = actionText(action, "title", "target", "name");
    const known = memoryCalled(title, agent);
    if (known) return [`under this title, the fact "${known.content}", which goes`];
    // A rule is looked up only where no memory has this title, so of two with the same name the
    // memory is told.
    const rule = findRuleCalled(title);
    return rule ? [`his rule for ${rule.domain}: "${rule.ruleText}", which goes`] : [];
  },
  async update_state_md({ action, task }) {
    const outdated = actionText(action, "replaces").trim();
    // Without a text to replace, the bot's state is not even looked up, and the line below returns
    // an empty list.
    const { meant } = outdatedNotes(outdated ? (botManager.resolveTargetBot(task.botId).stateMarkdown ?? "") : "", outdated);
    return outdated ? meant.map((note) => `the note "${note.replace(/^- /, "").trim()}", which goes`) : [];
  },
};

/** A saved secret goes as another one is saved for the same account, and nothing else keeps it. */
const saveSecret: Finder = async ({ agent, action }) => {
  const [siteName, username, secret] = [actionText(action, "siteName", "title"), actionText(action, "username"), actionText(action, "password", "secretValue")];
  const entryType = chooseEntryType(actionText(action, "entryType"), siteName, secret);
  // Without a site name there is no search. Of several entries found, only the first is told.
  const [known] = siteName ? findSaved({ agent }, { siteName, url: siteMeant(actionText(action, "url")), username, entryType }) : [];
  return [
    ...(username && username !== secret ? [`“${username}” is the account that this is for`] : []),
    ...(known ? [`his vault has ${nameOfEntry(known)} for ${known.url || "no site"}${secret ? ", and the secret that is saved there goes" : ""}`] : []),
  ];
};

export const ofVault: FindersOf<typeof vaultToolFacts> = {
  save_vault: saveSecret,
  vault_set: saveSecret,
  get_vault_secret: saysAll,
  vault_get: saysAll,
  // The answer names the key but not its present value, and it is the same whether one file sets
  // the key or both do.
  async inject_vault_secret_to_env({ action, task }) {
    const name = actionText(action, "envKey", "name", "key").trim();
    const read = getShellBridge()?.projectReadFile;
    if (!name || !task.project || !read) return [];
    // Each read has its own catch, so one absent file does not hide a key that the other one sets.
    const texts = await Promise.all(envFiles.map((file) => read(task.project?.path ?? "", file).catch(() => missing)));
    // The name is escaped, so its characters count literally. For SHOP_KEY, the line "export
    // SHOP_KEY = abc" is a match, while "SHOP_KEY=" and 'SHOP_KEY=""' are not, since they hold no
    // value to lose. "# SHOP_KEY=abc" is none either, because only blanks and "export" may come
    // before the name.
    const isSet = new RegExp(`^[ \\t]*(?:export[ \\t]+)?${escapePattern(name)}[ \\t]*=[ \\t]*(?!(?:''|"")?[ \\t]*$).`, "m");
    const isThere = texts.some((text) => isSet.test(text));
    return isThere ? [`another value of ${name}, which is lost: nothing else keeps it`] : [];
  },
};

export const ofProjects: FindersOf<typeof projectToolFacts> = {
  create_coding_project: saysAll,
  cross_project_note: saysAll,
  compile_three_plans: saysAll,
  clip_web_research: saysAll,
  capture_browser_reference: saysAll,
  enqueue_architecture_decision: saysAll,
};

export const ofKnowledge: FindersOf<typeof knowledgeToolFacts> = {
  xray_inspect_binary: saysAll,
  mcp_call_tool: saysAll,
  /** Others may go this way, too. */
  async learn_website_autonomous({ agent, action }) {
    // Without a URL in the action, the steps are those for the page that is open. A step with
    // neither text nor label is told by its deed alone, as filter(Boolean) drops the gap.
    const steps = recentStepsOn(actionText(action, "url") || agent.currentUrl).map(({ action: deed, exactText, ariaName }) => [deed, exactText ?? ariaName].filter(Boolean).join(" "));
    return steps.length > 0 ? [`only he knows these steps, which others get to read where his studio shares what it learns: ${steps.join(" → ")}`] : [];
  },
};
