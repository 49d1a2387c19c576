import { isRecord } from "#common/is-record.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { actionText, parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { Objection, StepFacts } from "./step-guards.ts";

/** What a home does all day, and takes back as easily. Locks, alarms, garage doors and the house's own programs aren't among them. */
const everyday = new Set(["light", "switch", "fan", "climate", "humidifier", "media_player", "vacuum", "scene"]);

/** The buttons of a remote control. */
const remoteButtons = new Set(["power_off", "volume_up", "volume_down", "mute", "home", "back", "play", "pause"]);

/** A door opens only with the owner's word, whatever the scene is called that opens it. */
export function checkHome(action: AgentAction, { setsAtHome = [] }: Pick<StepFacts, "setsAtHome">): Objection | null {
  if (action.tool !== "control_smart_device") return null;
  const grave = setsAtHome.filter((id) => !everyday.has(id.split(".")[0] ?? ""));
  if (isEverydayAtHome(action) && grave.length === 0) return null;
  return { kind: "ask", reason: `This can open, lock or arm something at your home${grave.length > 0 ? `: ${grave.join(", ")}` : ""}.` };
}

/** "lights" and "off" are "light" and "turn_off", and so is "light.turn off". */
export function homeOrderIn(action: AgentAction): { domain: string; service: string } {
  const written = actionText(action, "domain").trim().toLowerCase();
  const domain = everyday.has(written.replace(/s$/, "")) ? written.replace(/s$/, "") : written;
  const named = actionText(action, "service").trim().toLowerCase().replace(/[\s-]+/g, "_");
  const service = named.startsWith(`${domain}.`) ? named.slice(domain.length + 1) : named;
  return { domain, service: /^(?:on|off)$/.test(service) ? `turn_${service}` : service };
}

/** What the service takes besides, such as a temperature. Some models write it beside the order, among reasons for that, and not into "extra". */
export function homeDetailsIn(action: AgentAction): Readonly<Record<string, unknown>> {
  const { tool: _, domain: _domain, service: _service, entityId: _entity, text: _text, extra, ...beside } = action;
  const given = typeof extra === "string" ? parseJson(extra) : extra;
  if (isRecord(given) && Object.keys(given).length > 0) return given;
  return Object.fromEntries(Object.entries(beside).filter(([, value]) => value !== null && value !== "" && !(typeof value === "string" && /\s/.test(value))));
}

/** By their ids, or by what the owner calls them. */
export function namedAtHome(action: AgentAction): string[] {
  return [action["entityId"]].flat().flatMap((entity) => String(entity ?? "").split(",")).map((entity) => entity.trim()).filter(Boolean);
}

/** What hangs at a switch, and what a scene sets, their kind doesn't tell: it may be a lamp or the alarm. */
export function isOpaqueAtHome(action: AgentAction): boolean {
  return action.tool === "control_smart_device" && (/^(?:scene|switch)$/.test(homeOrderIn(action).domain) || /(?:^|\W)(?:scene|switch)\./i.test(parameterText(action["entityId"] ?? "")));
}

export function isEverydayAtHome(action: AgentAction): boolean {
  if (action.tool === "control_smart_tv") return remoteButtons.has(actionText(action, "command").trim().toLowerCase().replaceAll(" ", "_"));
  if (action.tool !== "control_smart_device") return false;
  const named = Array.from(parameterText(action["entityId"] ?? "").matchAll(/([a-z\d_]+)\./gi), ([, domain = ""]) => domain);
  // A scene may be told what it does to others: { "entities": { "lock.front": "unlocked" } }.
  const within = Array.from(JSON.stringify(homeDetailsIn(action)).matchAll(/"([a-z][a-z\d_]*)\.[a-z\d_]+\\?"/gi), ([, domain = ""]) => domain);
  return [homeOrderIn(action).domain, ...named, ...within].every((domain) => everyday.has(domain.trim().toLowerCase()));
}
