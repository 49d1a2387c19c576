/*
 * Lets the agent reach the owner's other computers, televisions, watch and Home Assistant. A
 * handler that needs a target first turns the model's words into one device or entity; when
 * nothing or more than one thing fits, the answer is a sentence with the choices and no order goes
 * out. Orders go to `deviceFleetManager` for computers and to `smartDeviceHub` for the rest, after
 * a check that the task hasn't been stopped. Names and answers from devices are outside text, so
 * they are escaped or wrapped on their way to the model.
 */
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { devicesMeant } from "#common/devices-at-home.ts";
import { createId } from "#common/ids.ts";
import type { PairedDevice } from "#common/operations/smart-device-operations.ts";
import { meantByName, toldApart } from "#common/text/meant-by-name.ts";
import { localMinute } from "#common/text/local-day.ts";
import type { deviceToolFacts } from "#common/tools/device-tools.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { shorten } from "#common/text/shorten.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { getEarlierPrompts, getOthersWords } from "#conversation/session/session-prompts.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { isStranger } from "#devices/fleet/known-peers.ts";
import { listHomeEntities } from "#devices/smart/home-assistant.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { homeDetailsIn, homeOrderIn, namedAtHome } from "../browser/actions/guards/home-guard.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import type { StepResult } from "../browser/actions/step-result.ts";
import { findBot } from "./changed-bot.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { asOutsideOutput } from "./outside-output.ts";

/**
 * In characters, for the owner's words that go along with a task to another device.
 */
const longestWords = 8000;

/**
 * Gives the device, or a sentence for the model that says why there is none. Callers tell the two
 * apart with `typeof`.
 */
export function findDevice(action: AgentAction): FleetDevice | string {
  const wanted = actionText(action, "device").trim().toLowerCase();
  // Strangers stay in `all`, but only `others` can be chosen from. `all` serves the hint further
  // down that a device is there and hasn't let this computer in.
  const all = deviceFleetManager.getState().activeDaraVorDevices.filter(({ isThisDevice }) => !isThisDevice).map((device) => ({ name: nameOf(device), device }));
  // Anybody in the network can call himself the owner's laptop.
  const others = toldApart(all.filter(({ device }) => !isStranger(device)), ({ device }) => URL.parse(device.endpoint)?.hostname || device.id);
  const meant = meantByName(others, wanted);
  // An exact id goes first, then a name if it is the only one that fits. Last comes a name
  // contained in the words, the longest first: for "my office laptop", "Office laptop" goes before
  // "Laptop".
  const found = others.find(({ device }) => device.id === wanted) ?? (meant.length === 1 ? meant[0] : undefined)
    // "my laptop" is the one called "Laptop", unless there is a "My laptop".
    ?? others.toSorted((one, other) => other.name.length - one.name.length).find(({ name }) => name !== "" && wanted.includes(name.toLowerCase()));
  if (found) return found.device;
  const names = (some: typeof others) => some.map(({ name }) => name).join(", ");
  if (meant.length > 1) return `⚠️ Which one? There are: ${names(meant)}.`;
  // Nothing among the known devices fitted, so a match here can only come from a stranger.
  if (meantByName(all, wanted).length > 0) return "⚠️ That device hasn't let this computer in. The owner types its code in Settings, Devices.";
  return others.length > 0
    ? `⚠️ There is no "${wanted}". The owner's other devices: ${names(others)}.`
    : "⚠️ No other device is connected. The owner does that in Settings, Devices.";
}

/** The task is in the model's words. Whoever judges its steps there reads what the owner himself has said here, the newest first. */
function wordsForThere({ sessionId, ownersWords }: TaskFacts): string {
  // The earlier prompts follow the current words, and their heading is left out when there are
  // none.
  const before = getEarlierPrompts(sessionId).toReversed().join("\n");
  return shorten([ownersWords, before && `Before that I wrote:\n${before}`].filter(Boolean).join("\n\n"), longestWords);
}

/** One task, whose answer comes back here. The owner's next prompts stay where they are. */
async function doThere(device: FleetDevice, prompt: string, { tool }: AgentAction, { logActivity, signal, askOwner, task }: ExtendedToolContext): Promise<StepResult> {
  const name = nameOf(device);
  try {
    // Waits for the reply, unlike `startRemoteControl`. The signal goes along, and a question from
    // the other device is put to the owner here, with that device's name before it.
    const { reply } = await deviceFleetManager.executePromptOnRemoteTarget(prompt, device.activeBotId ?? "", {
      target: device, promptId: createId("rp", 8), signal, chatId: task.sessionId, ownersWords: wordsForThere(task), pasted: getOthersWords(task.sessionId),
      onQuestion: (text, _over, asked) => askOwner(`${name} asks:\n${text}`, asked?.card),
    });
    logActivity(tool, `${name} has done it`);
    return { outcome: "done", text: `${name} answers:\n${asOutsideOutput(reply, name, task, true)}` };
  } catch (error) {
    // A stop by the owner also lands here. It is thrown on, so that it isn't reported as a failure
    // of the device.
    signal.throwIfAborted();
    logActivity(tool, `${name} didn't do it`, { status: "failed" });
    return { outcome: "failed", text: `⚠️ ${escapeOutsideText(`${name} didn't do it: ${reasonOf(error)}`)}` };
  }
}

/**
 * Two tools in one: with a prompt the device does that single task, without one it takes over the
 * owner's next prompts until `switch_back_local_device`.
 */
const remoteControl: ExtendedTool = async (action, context) => {
  const { logActivity, signal } = context;
  const device = findDevice(action);
  if (typeof device === "string") return { outcome: "failed", text: device };
  signal.throwIfAborted();
  const prompt = actionText(action, "prompt");
  if (prompt) return doThere(device, prompt, action, context);
  deviceFleetManager.startRemoteControl(device);
  logActivity(action.tool, `${nameOf(device)} answers from now on`);
  return { outcome: "done", text: `${nameOf(device)} answers the owner's next prompts. This turn still runs here.` };
};

const activateBot: ExtendedTool = async (action, { logActivity, signal }) => {
  const device = findDevice(action);
  if (typeof device === "string") return { outcome: "failed", text: device };
  signal.throwIfAborted();
  // When no bot is found here under these words, they are passed on as they are, since the bot may
  // be known on the other device alone.
  const { ok, message } = await deviceFleetManager.activateBotOnRemoteDevice(device, findBot(actionText(action, "botId")) ?? actionText(action, "botId"));
  logActivity(action.tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: message };
};

const connectOneMore: ExtendedTool = async (action, { logActivity, signal }) => {
  signal.throwIfAborted();
  // The id is empty because the device isn't connected yet; only its name and system can be told.
  const { ok, message } = await deviceFleetManager.pushInstallToGoogleDevice({ id: "", name: actionText(action, "device"), os: actionText(action, "os") });
  logActivity(action.tool, ok ? "A link for one more device" : message, ok ? undefined : { status: "failed" });
  if (!ok) return { outcome: "failed", text: `⚠️ ${message}` };
  return { outcome: "done", text: "The picture and the link stand on the owner's screen, good for five minutes. Nothing is connected before he opens it on the other device." };
};

/** Devices choose their names themselves, and so does whoever stands in the network. */
function namedByOthers(text: string, { sessionId }: TaskFacts): string {
  // Noted as it came, before the escaping, so the session's record has the device's own words.
  noteOutsideWords(sessionId, "devices at home", text);
  return escapeOutsideText(text);
}

async function findAtHome(wanted: string, task: TaskFacts): Promise<PairedDevice | string> {
  // Without an address a device can't be sent anything, so it isn't offered either. The address
  // also tells equal names apart: two called "Frame" are listed each with its own behind it.
  const devices = toldApart((await smartDeviceHub.refreshState()).pairedDevices.filter(({ ip }) => ip), ({ ip = "" }) => ip);
  // Taking the first two is enough to see whether the match is the only one. "TV" fits several
  // televisions and leads to the question, not to the first of them.
  const [found, another] = devicesMeant(devices, wanted, loadSettings().defaultSmartTvIp);
  if (found && !another) return found;
  return devices.length > 0 ? `⚠️ Which device? There are: ${namedByOthers(devices.map(({ name }) => name).join(", "), task)}.` : "⚠️ No television is known. The owner looks for them in Settings, Devices.";
}

/**
 * The common ending of the home tools: writes the log and turns a hub's answer into a result. The
 * message is escaped both ways, since devices may have written parts of it.
 */
function tellOutcome({ tool }: AgentAction, { logActivity }: Pick<ExtendedToolContext, "logActivity">, { ok, message }: { ok: boolean; message: string }): StepResult {
  logActivity(tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: ok ? escapeOutsideText(message) : `⚠️ ${escapeOutsideText(message)}` };
}

const controlTv: ExtendedTool = async (action, context) => {
  const device = await findAtHome(actionText(action, "device"), context.task);
  if (typeof device === "string") return { outcome: "failed", text: device };
  // Looking for the device takes time, in which the owner may have stopped the task.
  context.signal.throwIfAborted();
  const command = actionText(action, "command");
  const answer = await smartDeviceHub.controlSmartTvOrAdb({ brand: device.brand, ip: device.ip ?? "", command, url: actionText(action, "url"), text: actionText(action, "message") });
  // Called for its log entry in both cases, though its text is used only when the order failed.
  const { outcome, text } = tellOutcome(action, context, answer);
  // The log has the television's name in it.
  return { outcome, text: answer.ok ? `The television did it: ${escapeOutsideText(command)}` : text };
};

/**
 * Keeps the answer short in a home with many entities.
 */
const mostEntities = 60;
/** They would aim the service at something else than what the owner was told of. */
const otherAims = new Set(["entity_id", "device_id", "area_id", "floor_id", "label_id"]);

/**
 * A domain, a dot and a name, as in "light.k1". "kitchen light" doesn't fit and is looked up as a
 * name.
 */
const entityId = /^[a-z\d_]+\.[a-z\d_]+$/i;

/** By their ids, or by what the owner calls them. A text says what is wrong: Home Assistant takes orders for things that aren't there, too. */
async function findEntities(domain: string, wanted: readonly string[], task: TaskFacts): Promise<readonly string[] | string> {
  // "all" needs no looking up. When there is no list to compare with, the words go on unchanged.
  const known = wanted.some((one) => one !== "all") ? await listHomeEntities(domain, loadSettings()) : null;
  if (!known) return wanted;
  const ids: string[] = [];
  for (const one of wanted) {
    const isId = entityId.test(one);
    // The list holds the entities of `domain`, so an id from another one can't be checked against
    // it and is passed on as it is.
    if (one === "all" || (isId && !one.startsWith(`${domain}.`))) {
      ids.push(one);
      continue;
    }
    // An id must exist exactly as written: "light.kitchen" isn't taken for "light.k1", although
    // that one is called "Kitchen light".
    const meant = isId ? known.filter(({ id }) => id === one) : meantByName(known, one);
    const [found, another] = meant;
    // One unclear name refuses the whole order, even if those before it were found, so the home
    // isn't switched by half.
    if (!found || another) {
      // Two lights that fit "bedroom light" are listed by themselves; if nothing fits, everything
      // known of the domain is offered.
      const list = (found ? meant : known).slice(0, mostEntities).map(({ id, name }) => `${id} (${name})`).join(", ");
      const problem = found ? "Which one?" : `There is no ${escapeOutsideText(one)} at home.`;
      return `⚠️ ${problem} ${list ? `There are: ${namedByOthers(list, task)}` : "There is nothing of that kind."}`;
    }
    ids.push(found.id);
  }
  return ids;
}

const controlHome: ExtendedTool = async (action, context) => {
  // Details such as `brightness_pct` stay. Those that name a target are dropped, so what is
  // switched comes from `namedAtHome` alone.
  const details = Object.entries(homeDetailsIn(action)).filter(([name]) => !otherAims.has(name));
  const { domain, service } = homeOrderIn(action);
  const found = await findEntities(domain, namedAtHome(action), context.task);
  if (typeof found === "string") return { outcome: "failed", text: found };
  context.signal.throwIfAborted();
  // Several entities go out as one order, their ids joined by commas: "light.k1,light.b1".
  return tellOutcome(action, context, await smartDeviceHub.callHomeAssistantService(domain, service, found.join(","), loadSettings(), Object.fromEntries(details)));
};

const alertWatch: ExtendedTool = async (action, context) => {
  context.signal.throwIfAborted();
  const isSent = await smartDeviceHub.sendBleWatchNotification(actionText(action, "title") || "Vyra Bot", actionText(action, "body", "text"));
  return tellOutcome(action, context, { ok: isSent, message: isSent ? "The owner's watch shows it." : "No watch is connected. The owner connects it in Settings, Devices." });
};

/**
 * Shows or speaks something on another device. The hub's call gives no result that is used here,
 * so success is read from its state afterwards.
 */
const handOff: ExtendedTool = async (action, context) => {
  context.signal.throwIfAborted();
  const speak = actionText(action, "speak", "text");
  await smartDeviceHub.throwToDevice({ title: actionText(action, "title"), speak, url: actionText(action, "url"), device: actionText(action, "device") });
  // Has to come after the call above, which is what this state reports on.
  const { activeHandoff, bleConnectedWatchName } = smartDeviceHub.getState();
  // The watch counts only if there are words for it; a link alone doesn't reach it by this
  // measure.
  const isOnWatch = Boolean(speak && bleConnectedWatchName);
  // One of the two ways is enough. The message can name both, and the sentence about no answer
  // appears when there is no handoff at all.
  return tellOutcome(action, context, {
    ok: isOnWatch || activeHandoff?.isShown === true,
    message: [isOnWatch && "The owner's watch shows it.", (activeHandoff && namedByOthers(activeHandoff.message, context.task)) ?? "This computer's devices don't answer."].filter(Boolean).join(" "),
  });
};

/**
 * A given hardware address is enough by itself: the search is skipped, `device` is null, and brand
 * and address get neutral values. Otherwise the device must be found by name first.
 */
const wake: ExtendedTool = async (action, context) => {
  const mac = actionText(action, "mac");
  const device = mac ? null : await findAtHome(actionText(action, "device"), context.task);
  if (typeof device === "string") return { outcome: "failed", text: device };
  context.signal.throwIfAborted();
  return tellOutcome(action, context, await smartDeviceHub.controlSmartTvOrAdb({ brand: device?.brand ?? "any", ip: device?.ip ?? "", command: "wake", mac }));
};

export const deviceTools: HandlersOf<typeof deviceToolFacts> = {
  remote_control_device: remoteControl,
  // Needs no device, since it ends whatever remote control is on.
  async switch_back_local_device(action, { logActivity, signal }) {
    signal.throwIfAborted();
    deviceFleetManager.stopRemoteControl();
    logActivity(action.tool, "This computer answers again");
    return { outcome: "done", text: "This computer answers again." };
  },
  activate_remote_bot: activateBot,
  push_install_device: connectOneMore,
  control_smart_tv: controlTv,
  throw_to_device: handOff,
  send_watch_alert: alertWatch,
  control_smart_device: controlHome,
  wake_on_lan: wake,
  // Lists the paired devices, also those without a network address, which `findAtHome` leaves out.
  // An empty list gives the sentence about connecting a watch.
  async scan_bluetooth_devices(_action, { task }) {
    const { pairedDevices } = await smartDeviceHub.refreshState();
    const list = pairedDevices.map(({ name, type, brand, lastSeen }) => `- ${name} (${type}, ${brand}, last seen ${localMinute(lastSeen)})`).join("\n");
    return { outcome: "done", text: namedByOthers(list, task) || "The studio knows no device. A watch is connected by the owner himself, in Settings, Devices." };
  },
};
