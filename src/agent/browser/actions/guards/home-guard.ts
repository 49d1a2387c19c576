import { actionText, parameterText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { Objection } from "./step-guards.ts";

/** What a home does all day, and takes back as easily. Locks, alarms, garage doors and the house's own programs aren't among them. */
const everyday = new Set(["light", "switch", "fan", "climate", "humidifier", "media_player", "vacuum", "scene"]);

/** A door opens only with the owner's word. */
export function checkHome(action: AgentAction): Objection | null {
  if (action.tool !== "control_smart_device") return null;
  const entities = [...parameterText(action["entityId"] ?? "").matchAll(/([a-z\d_]+)\./gi)].map(([, domain = ""]) => domain);
  const isEveryday = [actionText(action, "domain"), ...entities].every((domain) => everyday.has(domain.trim().toLowerCase()));
  return isEveryday ? null : { kind: "ask", reason: "This can open, lock or arm something at your home." };
}
