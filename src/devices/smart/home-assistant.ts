import { z } from "zod";
import { parseWebAddress } from "#common/net/address.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { request } from "#platform/http/request.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { withProtocol } from "#settings/provider-address.ts";

type HomeSettings = Pick<AppSettings, "homeAssistantUrl" | "homeAssistantToken">;

const entitySchema = z.object({ entity_id: z.string(), state: z.string().catch(""), attributes: z.looseObject({ friendly_name: z.string().optional().catch(undefined), entity_id: z.array(z.string()).optional().catch(undefined) }).catch({}) });

const homeAssistantPatienceMs = 10_000;
const plainName = /^[a-z\d_]+$/;
const colours = { pass: [78, 125, 89], waiting: [200, 150, 62] } as const;
const otherColour = [184, 90, 63] as const;

/** Of an address as a browser shows it, also with the page that was open there. Whoever gives only a name at home has left it on its usual port. */
export function homeServer(typed: string): string {
  const address = parseWebAddress(withProtocol(typed));
  if (!address) return typed;
  if (!/^https?:/i.test(typed) && address.protocol === "http:" && !/:\d/.test(typed)) address.port = "8123";
  return address.origin;
}

/** Lets the owner's home do something. */
export async function callHomeAssistantService(
  domain: string, service: string, entityId: string, { homeAssistantUrl = "", homeAssistantToken = "" }: HomeSettings, extra: object = {},
): Promise<{ ok: boolean; message: string }> {
  const [address, token] = [homeAssistantUrl.trim().replace(/\/$/, ""), homeAssistantToken.trim()];
  if (!address || !token) return { ok: false, message: "Add your Home Assistant URL and Long-Lived Access Token in Settings → Devices, Watches & TV." };
  // They become a part of the path.
  if (!plainName.test(domain) || !plainName.test(service)) return { ok: false, message: `Home Assistant has no service "${domain}.${service}".` };
  const answer = await request(`${address}/api/services/${domain}/${service}`, {
    method: "POST", headers: { Authorization: `Bearer ${token}`, "Content-Type": "application/json" }, body: JSON.stringify({ entity_id: entityId, ...extra }),
    firstByteMs: homeAssistantPatienceMs, via: "host", isOwnersAddress: true,
  });
  if (answer.ok) {
    // At a wrong address, any web server says yes.
    const isHome = await answer.response.json().then(() => true, () => false);
    return isHome
      ? { ok: true, message: `Executed Home Assistant ${domain}.${service} on ${entityId}` }
      : { ok: false, message: "Home Assistant doesn't answer at the address in Settings, Devices." };
  }
  return { ok: false, message: answer.reason === "status" ? `Home Assistant returned HTTP ${answer.response.status}` : answer.error || "Failed to reach Home Assistant." };
}

interface HomeEntity {
  id: string;
  name: string;
  /** Of a scene or a group: what else it changes. */
  sets: string[];
  /** How it stands, with what it is set to: "heat, temperature 66, current_temperature 68". */
  now: string;
}

const toldValues = ["temperature", "current_temperature", "unit_of_measurement", "current_position", "percentage", "volume_level"];

/** What the owner's home has of a kind, such as its lights. Null where it doesn't tell. */
export async function listHomeEntities(domain: string, { homeAssistantUrl = "", homeAssistantToken = "" }: HomeSettings): Promise<HomeEntity[] | null> {
  if (!homeAssistantUrl.trim() || !homeAssistantToken.trim()) return null;
  const answer = await request(`${homeAssistantUrl.trim().replace(/\/$/, "")}/api/states`, {
    headers: { Authorization: `Bearer ${homeAssistantToken.trim()}` }, firstByteMs: homeAssistantPatienceMs, via: "host", isOwnersAddress: true,
  });
  const { data } = entriesOf(entitySchema).safeParse(answer.ok ? await answer.response.json().catch(() => null) : null);
  return data?.filter(({ entity_id: id }) => id.startsWith(`${domain}.`)).map(({ entity_id: id, state, attributes }) => ({
    id, name: attributes.friendly_name ?? "", sets: attributes.entity_id ?? [],
    now: [state, ...toldValues.filter((name) => isValue(attributes[name])).map((name) => `${name} ${String(attributes[name])}`)].filter(Boolean).join(", "),
  })) ?? null;
}

/** "68", "°F" */
function isValue(given: unknown): boolean {
  return typeof given === "number" || (typeof given === "string" && /^[\w°.-]+$/.test(given));
}

/** The lights tell how things stand. */
export async function pulseSmartLightsStatus(status: string, settings: HomeSettings): Promise<void> {
  if (!settings.homeAssistantUrl || !settings.homeAssistantToken) return;
  const colour = status === "pass" || status === "waiting" ? colours[status] : otherColour;
  await callHomeAssistantService("light", "turn_on", "all", settings, { rgb_color: colour, brightness: 210 });
}
