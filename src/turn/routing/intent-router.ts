import { escapePattern } from "#common/text/escape-pattern.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { askOllamaRouter, findLocalReasoner, warmRouterOllamaModel } from "./local-reasoner.ts";
import { askReadyModel } from "./ready-model.ts";
import type {
  IntentRouteVerdict, RouterQuestion, RouterReply, RouteTarget, UnifiedRouteRequest,
} from "./route-request.ts";
import { buildIntentRouterPrompt, parseRouterVerdict } from "./router-prompt.ts";
import { recallRoutingCorrection } from "./routing-memory.ts";

const coldModelMs = 28_000;

/** Decides whether the studio or the docked coding program gets a message. Never fails: in doubt the owner is asked. */
export async function routeUnifiedChatIntent(request: UnifiedRouteRequest): Promise<IntentRouteVerdict> {
  const text = request.text.trim();
  const decided = verdictWithoutModel(text, request);
  if (decided) return decided;

  const question = await questionWithMemory(request, text);
  if (request.customReasoner) {
    try {
      const raw = await request.customReasoner(question.systemPrompt, question.userPrompt);
      return parseRouterVerdict(raw, text, "custom_reasoner");
    } catch {
      return askUser(text, "Reasoning check unavailable — asking user to choose target.");
    }
  }
  const reply = await askReasoners(question, request.settings);
  if (reply) return parseRouterVerdict(reply.raw, text, reply.modelLabel);
  const reason = "No local reasoning model online to auto-classify — click your target or pin a default below.";
  return { ...askUser(text, reason), noRouterOnline: true };
}

function verdictWithoutModel(text: string, { routeMode, platformName = "" }: UnifiedRouteRequest): IntentRouteVerdict | null {
  const rule = (target: RouteTarget, cleanedText: string, reason: string) => ({ target, cleanedText, reason, confidence: 1 });
  if (!text) return rule("vyra_local", "", "Empty input");
  const forStudio = textAddressedTo(["vyra", "vyra bot", BrandConfig.assistantName], text);
  if (forStudio) return rule("vyra_local", forStudio, "Explicit @vyra handle");
  const forIde = textAddressedTo(["ide", ...namesOfProgram(platformName)], text);
  if (forIde) return rule("docked_ide", forIde, "Explicit @ide handle");
  if (routeMode === "vyra_local") return rule("vyra_local", text, "Target Pill locked to Vyra Bot");
  if (routeMode === "docked_ide") return rule("docked_ide", text, "Target Pill locked to Docked IDE");
  return null;
}

/** "Claude Code" is called "Claude" as well. */
function namesOfProgram(platformName: string): string[] {
  const name = platformName.replace(/ IDE$/i, "").trim();
  const [first = ""] = name.split(" ");
  return [name, first].filter((some) => some.length > 3);
}

/** The message without the handle that it begins or ends with, or the name that it calls; "" when it does neither, or is nothing else. */
function textAddressedTo(names: readonly string[], text: string): string {
  const greeting = "(?:(?:hey|hi|hello|ok|okay|please)[\\s,]+)?";
  const name = `(?:${names.map((some) => escapePattern(some).replaceAll(" ", "[ _-]?")).join("|")})`;
  const rest = text.replace(new RegExp(`^${greeting}(?:@${name}(?![\\w./-])[\\s,:;]*|${name}[,:]\\s+)|^(?:hey|hi|hello)[\\s,]+${name}\\s+|[\\s,]+@${name}(?=[.!?]*$)`, "i"), "").trim();
  return rest === text ? "" : rest;
}

async function questionWithMemory(request: UnifiedRouteRequest, text: string): Promise<RouterQuestion> {
  const question = { ...buildIntentRouterPrompt(request), signal: request.signal };
  const earlier = await recallRoutingCorrection(text);
  if (!earlier) return question;
  const { promptSnippet, chosenTarget } = earlier;
  const hint = `Local Owner Routing Memory (private on-device preference): For a similar past prompt ("${firstCharacters(promptSnippet, 140)}"), the owner explicitly preferred "${chosenTarget}".`;
  return { ...question, userPrompt: `${question.userPrompt}\n\n${hint}` };
}

/** A loaded local model first, then the cloud; one that must be loaded comes last. */
async function askReasoners(question: RouterQuestion, settings: UnifiedRouteRequest["settings"]): Promise<RouterReply | null> {
  const local = await findLocalReasoner(settings);
  const coldModel = local.pick?.isHot === false ? local.pick.modelId : null;
  const reply = await askReadyModel(question, settings, local);
  if (!coldModel) return reply;
  if (!reply) return askOllamaRouter(local.address, coldModel, question, coldModelMs);
  warmRouterOllamaModel(settings);
  return reply;
}

function askUser(cleanedText: string, reason: string): IntentRouteVerdict {
  return { target: "ask_user", cleanedText, reason, confidence: 0 };
}
