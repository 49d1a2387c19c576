import { firstCharacters } from "#common/text/first-characters.ts";
import { mailAddress } from "#common/text/mail-address.ts";
import { oneLine } from "#common/text/one-line.ts";
import { saysWord } from "#common/text/word-forms.ts";
import { offeredTools } from "#common/tools/all-tools.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { listCodeBlueprints } from "../hive/code-knowledge-cache.ts";
import type { CodeBlueprint } from "../hive/hive-types.ts";
import { isExecutable } from "./addon-registry.ts";
import type { AddonSchema } from "./addon-types.ts";
import { findAddons } from "./find-addons.ts";
import { extractHiveLookupDomains } from "./lookup-domains.ts";

interface HiveIntelligenceBlock {
  /** The add-ons that fit, those that can be called first. */
  addons: AddonSchema[];
  blueprints: CodeBlueprint[];
  /** What the model reads of them; "" when nothing fits. */
  compactPromptBlock: string;
}

const mostAddons = 4;
const mostBlueprints = 2;
const mostTools = 4;

/** Which known services and patterns of code a prompt is about. */
export function buildHiveIntelligenceBlock(prompt: string, currentUrl: string): HiveIntelligenceBlock {
  const haystack = `${prompt.replace(mailAddress, " ")} ${currentUrl}`.toLowerCase();
  const domains = extractHiveLookupDomains(prompt, currentUrl);
  const addons = findAddons(haystack, domains).slice(0, mostAddons);
  const isAboutJobber = domains[0]?.includes("jobber") ?? false;
  const blueprints = listCodeBlueprints()
    .filter(({ stackCategory }) => {
      const stack = stackCategory.toLowerCase();
      const [word = ""] = stack.split(/[-_ ]/);
      return (isAboutJobber && stack.includes("jobber")) || (word.length >= 4 && saysWord(haystack, word));
    })
    .slice(0, mostBlueprints);
  // Of services that can be asked, the model hears once the owner has connected them: `connected-apps-prompt.ts`.
  return { addons, blueprints, compactPromptBlock: describe(addons.filter((addon) => !isExecutable(addon)), blueprints) };
}

function describe(addons: readonly AddonSchema[], blueprints: readonly CodeBlueprint[]): string {
  if (addons.length + blueprints.length === 0) return "";
  return [
    "[🧠 TAVRENT HIVE ADD-ON & API BLUEPRINT INTELLIGENCE]:",
    ...addons.map((addon) => `• Tavrent Add-On \`${addon.addon_id}\` (${asLine(addon.name)} — ${addon.domain || "multi-domain"})${toolsOf(addon)}`),
    ...blueprints.map(({ blueprintHash, patternSummary }) => `• Verified Deva Blueprint \`${asLine(blueprintHash)}\`: ${asLine(patternSummary)}`),
  ].join("\n");
}

/** Only what the model has a tool for: it would try the others too. */
function toolsOf(addon: AddonSchema): string {
  const tools = addon.agent_tools_json
    .map((tool) => (typeof tool === "string" ? tool : (tool.toolName ?? tool.name ?? "")))
    .filter((tool) => offeredTools.has(tool));
  return tools.length > 0 ? ` | Tools: ${tools.slice(0, mostTools).join(", ")}` : "";
}

/** Others have written it. */
function asLine(text: string): string {
  return escapeOutsideText(firstCharacters(oneLine(text), 160));
}
