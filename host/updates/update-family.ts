/*
 * Offers the update operations to a window, and a route by which another device can order an
 * update of this one. The push operation and the route are the two ends of one exchange: one
 * computer finds the peer and asks at updatePath with its token, and on the other the route hands
 * the order to StudioUpdates. Where a part is null, its operations are left out and the route
 * refuses.
 */
import { doorPort } from "#common/fleet/door-protocol.ts";
import { updateAnswerSchema, updatePath, type UpdateOperations } from "#common/operations/update-operations.ts";
import { readBody } from "../bridge/programs/program-request.ts";
import { sendJson, type DoorRoute } from "../fleet/door/door-server.ts";
import { askDoor } from "../fleet/finding/ask-door.ts";
import { knowsToken } from "../fleet/finding/shared-token.ts";
import type { FleetIdentity } from "../fleet/fleet-identity.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { PublishRelease } from "./publish-release.ts";
import type { StudioUpdates } from "./studio-updates.ts";

/** The other computer asks its server first. */
const orderPatienceMs = 150_000;

interface UpdateParts {
  updates: StudioUpdates | null;
  publishRelease: PublishRelease | null;
  fleetIdentity: Pick<FleetIdentity, "listPeers">;
}

export function updateFamily({ updates, publishRelease, fleetIdentity }: UpdateParts): OperationFamily {
  const operations: Partial<UpdateOperations> = {
    ...(updates && { fleetCheckUpdates: () => outcomeOf(() => updates.check()), fleetSelfUpdate: () => updates.update() }),
    ...(publishRelease && { fleetPublishGithubRelease: ({ tag, notes }) => publishRelease(tag, notes) }),
    async fleetPushUpdateDevice({ endpoint, deviceName }) {
      const peer = (await fleetIdentity.listPeers()).find(({ device }) => device.endpoint === endpoint);
      if (!peer) return { ok: false, message: `${deviceName} hasn't let this computer in.` };
      // The order, and the token with it, goes out only if the endpoint passes this check.
      // Otherwise isIts is false, and the caller gets null.
      const isIts = await knowsToken(endpoint, peer.token);
      const answer = isIts && (await askDoor(endpoint, updatePath, updateAnswerSchema, { body: {}, token: peer.token, patienceMs: orderPatienceMs }));
      return answer || null;
    },
  };
  return (window) => {
    // The listener goes with its window, so a restart isn't announced to one that has closed.
    if (updates) window.onClosed(updates.onRestart(() => window.sendEvent("onStudioRestart", null)));
    return operations;
  };
}

/** Only devices that the owner has let in get this far. They say nothing of where the new version comes from. */
export function updateRoute(updates: StudioUpdates | null): DoorRoute {
  return {
    methods: ["POST"], path: updatePath,
    async handle(request, response, { name }) {
      await readBody(request);
      // localPort is the port that the connection came in on, and every other than the door's own
      // counts as outside.
      const isFromOutside = request.socket.localPort !== doorPort;
      const refusal = !updates ? "There, the owner puts a new version in place himself."
        : isFromOutside ? "With its restart, you would lose the address by which you reach it from outside." : "";
      sendJson(response, updates && !refusal ? await updates.order(name) : { ok: false, message: refusal });
    },
  };
}
