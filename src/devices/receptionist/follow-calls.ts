import { readInbox } from "#connectors/telephony/read-inbox.ts";
import { receptionists } from "#connectors/telephony/receptionists.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { isGatewayOpen } from "#settings/ask-gateway.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { smartDeviceHub } from "../smart/smart-device-hub.ts";

const intervalMs = 60_000;
/** Who has called before that, while the studio was closed, isn't waiting any more. */
const urgentForMs = 60 * 60_000;

/** Hears what callers say while the owner has a telephone desk. Gives back what ends that. */
export function followCalls(): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const follow = () => {
    // The owner's computer hears them for his phone.
    const isWanted = currentSettings.getState().telnyxConfig?.enabled === true && !isPairedPhone();
    if (isWanted === (timer !== undefined)) return;
    clearInterval(timer);
    timer = isWanted ? setInterval(() => void hearCallers(), intervalMs) : undefined;
    if (isWanted) void hearCallers();
  };
  const stop = currentSettings.subscribe(follow);
  follow();
  return () => {
    stop();
    clearInterval(timer);
  };
}

let hearing: Promise<void> | null = null;

/** Twice at the same time, it would tell of the same caller twice. */
export function hearCallers(): Promise<void> {
  hearing ??= hearAll().finally(() => (hearing = null));
  return hearing;
}

async function hearAll(): Promise<void> {
  if (!isGatewayOpen()) return;
  const known = receptionists.getState();
  const companies = new Set([...Object.keys(known), companyOnScreen.getState()]);
  for (const companyId of companies) {
    const name = companies.size > 1 ? known[companyId]?.companyName : "";
    for (const { isUrgent, at, from, text } of await readInbox(companyId)) {
      const who = [from, name && `for ${name}`].filter(Boolean).join(" ");
      if (isUrgent && Date.now() - at < urgentForMs) await smartDeviceHub.triggerOwnerEscalation([who, text].filter(Boolean).join(": "));
    }
  }
}
