/*
 * Shows another computer while this one works on it: its picture, the settings of its bot and the
 * end of its chat. The inner component is there only while the dialog is open, so the polling in
 * useOtherComputer starts with opening and ends with closing. Messages and the list of bots come
 * from that hook; the picture and the bot's settings are read from the fleet manager's state. A
 * choice in one of the selects is sent to the other computer, and the select goes on showing what
 * that state holds.
 */
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import type { RemoteBotConfig } from "#devices/fleet/fleet-types.ts";
import { shownText } from "#turn/replies/shown-text.ts";
import { engineChoices, geminiVoices } from "../../docks/settings/voice/voice-choices.ts";
import { Field } from "../../kit/fields/Field.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { useOtherComputer, type MessageThere } from "./use-other-computer.ts";

/**
 * Counted after empty messages are dropped, so these are twelve that can be seen, where there are
 * as many.
 */
const shownMessages = 12;

/** The computer that this one works on, as it is at this moment: its screen, its chat and its bot. */
export function OtherComputerDialog({ computer, isOpen, onClose }: { computer: FleetDevice; isOpen: boolean; onClose: () => void }) {
  return (
    <Dialog isOpen={isOpen} onClose={onClose} title={nameOf(computer)} size="wide">
      {isOpen && <OtherComputer computer={computer} />}
    </Dialog>
  );
}

function OtherComputer({ computer }: { computer: FleetDevice }) {
  const { messages, mission } = useOtherComputer(computer);
  const screen = useServiceState(deviceFleetManager, ({ remoteScreenDataUrl }) => remoteScreenDataUrl);
  const name = nameOf(computer);
  // The order of the steps on the messages counts. asShown may leave an answer with no text at
  // all, so the filter comes after it, and the cut comes last so that such messages take up no
  // places: of 20 messages with 5 that turn out empty, 15 are left and the last 12 are drawn.
  return (
    <div className="flex flex-col gap-4">
      {screen ? <img src={screen} alt={`The screen of ${name}`} className="max-h-[45vh] self-center rounded-control border border-line" /> : <p className="text-soft">{`${name} gives no picture of its screen so far.`}</p>}
      <BotThere bots={mission?.bots ?? []} name={name} />
      <Chat messages={messages.map(asShown).filter(({ content }) => content).slice(-shownMessages)} />
    </div>
  );
}

/** With the names that its bots have there. */
function BotThere({ bots, name }: { bots: readonly { id: string; name: string; icon: string }[]; name: string }) {
  const config = useServiceState(deviceFleetManager, ({ remoteBotConfig }) => remoteBotConfig);
  if (!config) return null;
  // The defaults fill in undefined fields only, and one may lean on a field before it: with the id
  // "a" and no name, the bot is called "a".
  const { activeBotId = "", activeBotName = activeBotId, activeBotIcon = "", ttsEngine = "", geminiVoice = "" } = config;
  // The select needs an option for its value. If b and c are listed and a is active, a goes in
  // front with the name and icon from the settings; while the mission hasn't come, the list is
  // just a.
  const known = bots.some(({ id }) => id === activeBotId) ? bots : [{ id: activeBotId, name: activeBotName, icon: activeBotIcon }, ...bots];
  // Takes only the fields that change. A refusal leads to a toast and nothing has to be undone,
  // because no choice is kept here.
  const save = async (change: RemoteBotConfig) => {
    if (!(await deviceFleetManager.saveRemoteBotConfig(change))) showToast(`${name} didn't take it. Nothing was changed there.`, { tone: "failed" });
  };
  // Name and icon go along with the id, so that the three agree there. An id that isn't among the
  // known bots sends nothing.
  const choose = (id: string) => {
    const bot = known.find((one) => one.id === id);
    if (bot) void save({ activeBotId: id, activeBotName: bot.name, activeBotIcon: bot.icon });
  };
  return (
    <div className="grid grid-cols-[repeat(auto-fit,minmax(180px,1fr))] gap-3">
      <Field label="Bot there"><Select options={known.map((bot) => ({ value: bot.id, label: `${bot.icon} ${bot.name}`.trim() }))} value={activeBotId} onChange={choose} /></Field>
      <Field label="It speaks with"><Select options={engineChoices} value={ttsEngine} onChange={(engine) => void save({ ttsEngine: engine })} /></Field>
      {ttsEngine === "gemini" && <Field label="Its voice"><Select options={geminiVoices} value={geminiVoice} onChange={(voice) => void save({ geminiVoice: voice })} /></Field>}
    </div>
  );
}

function Chat({ messages }: { messages: readonly MessageThere[] }) {
  if (messages.length === 0) return <p className="text-soft">Nothing has been said in its chat yet.</p>;
  return (
    <ul aria-label="Its chat" className="flex flex-col gap-2">
      {messages.map(({ id, role, content }) => (
        <li key={id} className={role === "user" ? "max-w-[85%] self-end rounded-control bg-press px-3 py-2 whitespace-pre-line wrap-anywhere" : "whitespace-pre-line wrap-anywhere"}>{content}</li>
      ))}
    </ul>
  );
}

/**
 * What the user wrote passes as it is, spaces included. Other messages are copied with their new
 * text, because the objects belong to the hook's state and must not be changed in place.
 */
function asShown(message: MessageThere): MessageThere {
  return message.role === "user" ? message : { ...message, content: shownText(message.content).trim() };
}
