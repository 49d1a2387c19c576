/*
 * Offers a window the operations on the owner's devices: sign-in, search, pairing, the door and
 * its tunnel, and serving peers. fleetFamily takes the shared parts once and returns a function
 * that builds the operations for one window and subscribes it to the door. The operations hold
 * hardly any state themselves and pass on to the door, the identity and the bridge. Before a kept
 * token goes to an address, knowsToken has the studio there prove that it knows it.
 */
import { z } from "zod";
import { doorInfoSchema, doorPathOf, infoPath } from "#common/fleet/door-protocol.ts";
import type { FleetOperations } from "#common/operations/fleet-operations.ts";
import type { Bridge } from "../bridge/bridge.ts";
import type { OllamaDaemon } from "../local-models/ollama-daemon.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { pairWith } from "./door/pair-with.ts";
import { askDoor } from "./finding/ask-door.ts";
import { knowsToken } from "./finding/shared-token.ts";
import type { FleetDoor } from "./fleet-door.ts";
import type { FleetIdentity } from "./fleet-identity.ts";
import type { ScreenPictures } from "./screen/screen-pictures.ts";

/** The studio's page answers there, and may have to load the bot first. */
const botPatienceMs = 8000;
/** Some stand behind a tunnel. */
const doorPatienceMs = 3000;

interface FleetParts {
  door: FleetDoor;
  fleetIdentity: FleetIdentity;
  bridge: Bridge;
  screen: ScreenPictures;
  /**
   * Narrowed to the one property that is written here.
   */
  ollama: Pick<OllamaDaemon, "chosenModel">;
}

export function fleetFamily({ door, fleetIdentity: identity, bridge, screen, ollama }: FleetParts): OperationFamily {
  return (window) => {
    // The door is shared, so a change made in one window reaches the others this way. Its
    // subscription ends when the window closes.
    window.onClosed(door.subscribe((state) => window.sendEvent("onFleetDoorChange", state)));
    const account = async () => ({ masterAccount: await identity.account() });

    /** "" where the studio at the address doesn't know this one. */
    const findTokenAt = async (address: string) => {
      // The id given at infoPath is only a claim, so a matching peer isn't enough and the studio
      // must also prove that it knows the token. If nobody answers, the id is undefined and
      // matches no peer.
      const there = await askDoor(address, infoPath, doorInfoSchema);
      const peer = (await identity.listPeers()).find(({ device }) => device.id === there?.deviceId);
      return peer && (await knowsToken(address, peer.token, doorPatienceMs)) ? peer.token : "";
    };

    const operations: Partial<FleetOperations> = {
      fleetGoogleStatus: () => outcomeOf(account),
      fleetGoogleLogin: ({ email }) => outcomeOf(async () => {
        await identity.signIn(email);
        return account();
      }),
      async fleetGoogleLogout() {
        await identity.signOut();
        return account();
      },
      async fleetUpdateLocalNode({ deviceName }) {
        identity.change({ deviceName });
        return account();
      },
      // What the search finds goes into the first list, this installation at its head; the list
      // for the Google account stays empty.
      fleetDiscoverDevices: () => outcomeOf(async () => ({
        activeDaraVorDevices: await door.findDevices(), googleAccountDevices: [], ...(await account()),
      })),
      fleetActivateRemoteBot: ({ endpoint, botId, botName, botIcon }) => outcomeOf(async () => {
        // Compares the endpoint as kept, character for character: the same address with a slash at
        // its end finds no peer.
        const peer = (await identity.listPeers()).find(({ device }) => device.endpoint === endpoint);
        if (!peer) throw new Error("That device hasn't let this one in.");
        const body = { config: { activeBotId: botId, activeBotName: botName, activeBotIcon: botIcon }, updatedBy: identity.get().deviceName };
        // If the proof fails, the body and the token aren't sent at all, and the window gets the
        // same error as for a device that is silent.
        const isIts = await knowsToken(endpoint, peer.token);
        // Only a body with ok: true counts as an answer. It may take up to 8000 ms, since the
        // other page may still be loading the bot.
        const answer = isIts && (await askDoor(endpoint, doorPathOf("remote-bot-config"), z.object({ ok: z.literal(true) }), { body, token: peer.token, patienceMs: botPatienceMs }));
        if (!answer) throw new Error(`${peer.device.name} doesn't answer.`);
        return {};
      }),
      gpuBridgeGetEndpoints: async () => door.endpoints(),

      // findTokenAt runs before pairWith does. A token from an earlier pairing goes along, because
      // a studio that is shown one in #pair replaces the old entry and doesn't list the device
      // twice.
      fleetPairWith: ({ address, code }) => outcomeOf(async () => ({ paired: await pairWith(address, code, identity.get().deviceName, await findTokenAt(address)) })),
      // "there" needs a kept peer and a studio that proves its token. "removed" means that a
      // studio answers but one of the two is lacking, "silent" that none answers. A studio that
      // took this device off its list is therefore "removed", and one that is switched off is
      // "silent".
      async fleetFindPeerAt({ id, address }) {
        const peer = (await identity.listPeers()).find(({ device }) => device.id === id);
        if (peer && (await knowsToken(address, peer.token, doorPatienceMs))) return "there";
        return (await askDoor(address, infoPath, doorInfoSchema)) ? "removed" : "silent";
      },
      fleetListPeers: () => identity.listPeers(),
      fleetKeepPeer: (peer) => identity.keepPeer(peer),
      fleetForgetPeer: ({ id }) => identity.forgetPeer(id),

      fleetDoorState: async () => door.state(),
      fleetSetDoor: ({ isOpen }) => outcomeOf(async () => {
        await door.setOpen(isOpen);
        // Read after the change, so the window has the new state in the reply and needn't wait for
        // onFleetDoorChange.
        return { door: door.state() };
      }),
      fleetSetTunnel: ({ isOpen }) => outcomeOf(async () => {
        await door.setTunnel(isOpen);
        return { door: door.state() };
      }),
      fleetStartPairing: () => outcomeOf(async () => {
        await door.startPairing();
        return { door: door.state() };
      }),
      fleetStopPairing: async () => door.stopPairing(),
      fleetLetStudioIn: async ({ name }) => door.letIn(name),
      fleetRenameDevice: async ({ id, name }) => bridge.renameProgram(id, name),
      fleetRemoveDevice: ({ id }) => bridge.removeProgram(id),

      async fleetServePeers({ isServing, localModel }) {
        // Set only if a model comes along, so a window that stops serving without naming one
        // leaves the last choice. The daemon is shared: the window that spoke last decides.
        if (localModel) ollama.chosenModel = localModel;
        // The window itself is the key at the desk. The same one has to be given for serving,
        // answering and leaving.
        if (isServing) door.peers.serve(window);
        else door.peers.leave(window);
      },
      fleetAnswerPeer: async (answer) => door.peers.answer(window, answer),
      fleetTakeScreen: () => outcomeOf(async () => ({ dataUrl: await screen.take() })),
    };
    return operations;
  };
}
