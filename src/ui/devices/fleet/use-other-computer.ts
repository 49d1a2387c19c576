/*
 * Asks the computer that is being worked on for its news, again and again, while the component is
 * mounted. Each look sends four requests side by side: mission and chat are kept here, while the
 * bot's settings and the screen are read elsewhere from the fleet's state. The looks form one loop
 * for each computer id, and a new id ends the old loop and starts another.
 */
import { useEffect, useState } from "react";
import { z } from "zod";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { pause } from "#common/pause.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { deviceFleetManager, fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import { askPeer } from "#devices/fleet/remote/peer-calls.ts";
import { missionAnswerSchema, type PhoneMission } from "#workbench/mission/phone/phone-mission.ts";

const messagesSchema = entriesOf(z.object({ id: z.string(), role: z.string(), content: z.string() }));
export type MessageThere = z.infer<typeof messagesSchema>[number];

interface OtherComputer {
  messages: readonly MessageThere[];
  /** Null until it has told of itself. */
  mission: PhoneMission | null;
}

/** Between the end of one look and the next. */
const lookAgainMs = 2000;

/** What the computer shows and does, as long as the owner looks. Its screen and its bot's voice stand in the fleet's own state. */
export function useOtherComputer(computer: FleetDevice): OtherComputer {
  const [there, setThere] = useState<OtherComputer>({ messages: [], mission: null });
  const { id } = computer;
  useEffect(() => {
    let isShown = true;
    // The stamp of the last mission answer. It goes out as "known" with the next request, and
    // starts empty for each computer.
    let stamp = "";
    const look = async () => {
      const { remoteControlTarget: target } = deviceFleetManager.getState();
      // Skips this look only; the loop goes on and tries again after the pause.
      if (document.hidden || target?.id !== id) return;
      const [answer, messages] = await Promise.all([
        askPeer(fleetCore, target, "mission", missionAnswerSchema, { body: { known: stamp }, isForDoor: true }),
        deviceFleetManager.fetchRemoteChatHistory(target),
        deviceFleetManager.fetchRemoteBotConfig(target),
        deviceFleetManager.captureRemoteDeviceScreen(target, true),
      ]);
      // The requests can't be called back, so an answer that comes after the end, or after a
      // change of computer, is dropped here.
      if (!isShown) return;
      if (answer.ok) ({ stamp } = answer.value);
      const mission = answer.ok ? answer.value.mission : undefined;
      // Messages are replaced as a whole each time. The mission stays as it was if the request
      // failed or the answer brought none, so one missed look doesn't empty the dialog.
      setThere((before) => ({ messages: messagesSchema.parse(messages), mission: mission ?? before.mission }));
    };
    void (async () => {
      // The next look waits for the last: if one takes 3 seconds, the next begins 5 seconds after
      // its start.
      while (isShown) {
        await look();
        await pause(lookAgainMs);
      }
    })();
    return () => {
      isShown = false;
    };
  }, [id]);
  return there;
}
