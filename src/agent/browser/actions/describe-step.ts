/*
 * Puts a planned step into plain words. The main function joins one sentence that names the step
 * with findings on the form, the account and the filled-in entries, and leaves out whatever is
 * empty. The sentence depends on the tool: code to be run is given in full, long edits and unknown
 * tools are shortened, and secrets are named by their site, not by their value.
 */
import { isPublicVariable } from "#common/projects/env-files.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { toolInWords } from "#common/tools/step-in-words.ts";
import { listAddonSchemas } from "#knowledge/addons/addon-registry.ts";
import { actionFlag, actionText, parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { isPaste } from "../page/copied-text.ts";
import { vaultHandleIn } from "../vault/vault-handle.ts";
import { wrongAccountOf } from "./guards/account-guard.ts";
import { homeDetailsIn } from "./guards/home-guard.ts";
import { describeForm } from "./guards/sign-in-form.ts";
import type { StepFacts } from "./guards/step-guards.ts";
import { pressesButton } from "./press/press-of-step.ts";

/** What a step is about to do, with all that is known of it: for the second look, the log, and the details of a question to the owner. */
export function describeStep(action: AgentAction, facts: StepFacts): string {
  // What stands beside an element is told only if it differs from the label, which the sentence
  // already has.
  const { beside, label } = facts.element;
  const entries = entriesSentBy(action, facts);
  return [nameStep(action, facts), describeForm(action, facts), wrongAccountOf(action, facts), beside && beside !== label && `It stands beside: "${beside}"`, entries && `Filled in:\n${entries}`].filter(Boolean).join("\n");
}

/** Whoever lets a form go has to see what is in it. */
export function entriesSentBy(action: AgentAction, { element: { use, surroundings } }: StepFacts): string {
  // Empty unless the action presses a button and there is a form or something filled in around it.
  return pressesButton(action) && (use === "form" || surroundings.isFilledIn) ? surroundings.entries : "";
}

function nameStep(action: AgentAction, { currentTitle, currentUrl, element, savedSecret, service: atService }: StepFacts): string {
  const named = actionText(action, "target");
  // A target like "#12" is a mere number that tells the reader nothing, so an element known by
  // such an id but without label or neighbour becomes "a sign without a name". Any other target is
  // quoted as the model wrote it.
  const target = element.label || element.beside || (element.id && /^#\d+$/.test(named) ? "a sign without a name" : named);
  const text = actionText(action, "text");
  const button = element.button && ` (${element.button})`;
  switch (action.tool) {
    case "login":
    case "vault_auto_login":
      // The first of the three that holds something names the site; without any, the address of
      // the current page does.
      return `Auto-login to "${actionText(action, "siteName", "query", "url") || currentUrl}" using saved Vault credentials`;
    case "get_vault_secret":
    case "vault_get":
      return `Use your saved secret "${actionText(action, "siteName", "query", "title", "url")}". The agent doesn't get to see it`;
    case "click":
      // Of a button that shows only a sign, its hidden words say what it does.
      return `${actionFlag(action, "double") ? "Double-click" : "Click"} element "${element.button || target || text}" on ${currentTitle}`;
    case "type":
      // A saved secret is checked for first, then a paste, and only what is left is quoted as
      // typed text. If the secret's site isn't known, its handle is shown.
      return `Type ${vaultHandleIn(action) ? `your saved secret "${savedSecret?.siteName ?? vaultHandleIn(action)}"` : isPaste(action) ? "what was copied" : `"${text}"`} into "${target}"${actionFlag(action, "submit") ? ` and submit${button}` : ""}`;
    case "select":
      return `Choose "${element.option ?? text}" in "${target}"`;
    case "press_key":
      return `Press ${actionText(action, "key", "text", "target")}${button} on ${currentTitle}`;
    case "call_official_api": {
      const { provider, action: wanted, endpoint, query, payload } = action;
      // Each field of the payload gets a line of its own, such as "to: Ana". A payload that is no
      // object adds none.
      const details = typeof payload === "object" && payload !== null ? Object.entries(payload).map(([name, value]) => `${name}: ${parameterText(value)}`) : [];
      const id = parameterText(provider);
      // An id that no add-on schema has is shown as it stands.
      const service = listAddonSchemas().find((schema) => schema.addon_id === id)?.name ?? id;
      return [`Use your ${service} account: ${parameterText(wanted ?? endpoint ?? query).replaceAll("_", " ")}`, ...(atService?.request ? [`This sends: ${atService.request}`] : []), ...details].join("\n");
    }
    case "run_local_script":
    case "run_command": {
      // Without a folder this is "", and the line that begins with "in" falls away.
      const folder = actionText(action, "cwd");
      // Never cut: all of it would run.
      return `Execute local script/command: "${actionText(action, "command", "filePath", "target")}"${folder && `\nin ${folder}`}`;
    }
    case "control_smart_device": {
      const { domain, service, entityId } = action;
      const details = Object.entries(homeDetailsIn(action)).map(([name, value]) => `${name}: ${parameterText(value)}`);
      return [`At your home: ${parameterText(domain)}.${parameterText(service)} for ${parameterText(entityId)}`, ...details].join("\n");
    }
    case "run_desktop_app_bridge": {
      const paths = ["inputFilePath", "outputPath", "cwd"].map((name) => actionText(action, name)).filter(Boolean);
      // Never cut: all of it would run.
      return [`Run this script in ${actionText(action, "app")}${paths.length > 0 ? ` (${paths.join(", ")})` : ""}:`, actionText(action, "scriptContent")].join("\n");
    }
    case "apply_surgical_edit": {
      // Each block is shortened by itself, with a head of 750 and a tail of 250, so a long old
      // text can't crowd out the new one.
      const cut = (name: string) => middleCut(actionText(action, name), { head: 750, tail: 250 });
      return `Change a file: ${actionText(action, "filePath")}${actionFlag(action, "replaceAll") ? ", in each place" : ""}\nUntil now:\n${cut("searchBlock")}\nFrom now on:\n${cut("replaceBlock")}`;
    }
    case "inject_vault_secret_to_env":
      return sayEnvKey(action, savedSecret);
    default: {
      // Tools without a case of their own end up here, so a new one gets a description at once,
      // though with shortened details.
      return `${toolInWords(action.tool)}: ${middleCut(detailsOf(action).join("\n"), { head: 1500, tail: 500 })}`;
    }
  }
}

export function sayEnvKey(action: AgentAction, savedSecret: StepFacts["savedSecret"]): string {
  // The first of these parameters that is filled gives the name, and whether it counts as public
  // depends on that name alone, so it is trimmed before the test.
  const name = actionText(action, "envKey", "name", "key").trim();
  const saved = savedSecret?.siteName ?? actionText(action, "siteName", "query").trim();
  return `Write your saved secret "${saved}" into the project's .env as ${name}${isPublicVariable(name) ? ", which everybody who opens the app can read" : ""}`;
}

/** All that the model wrote, each value once. */
export function detailsOf({ tool, ...parameters }: AgentAction): string[] {
  // The rest of these holds the secret itself.
  const shown = tool.includes("vault") ? [parameters.siteName, parameters.url, parameters.query] : Object.values(parameters);
  // Values are compared as text: with siteName "Bank" and query "Bank", one "Bank" remains. Blank
  // ones are dropped.
  return [...new Set(shown.map(parameterText))].filter((text) => text.trim());
}
