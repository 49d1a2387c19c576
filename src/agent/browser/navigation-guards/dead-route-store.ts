import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** The others may be back by now. */
const mostKept = 2000;

const deadRouteSchema = z.union([
  z.string().min(1),
  z.object({ key: z.string().min(1), fallbackUrl: z.string().optional(), companyEntityId: z.string().optional() }),
]);

/** A page that is gone: its route key, with the address to open instead where one is known, and the company whose accounts didn't find it. */
type DeadRouteEntry = z.infer<typeof deadRouteSchema>;

const storedRoutes = storedRecord<readonly DeadRouteEntry[]>({
  key: "vyra_known_404_routes_v1",
  schema: entriesOf(deadRouteSchema),
  initial: [],
});

export const readDeadRoutes = storedRoutes.getState;

/** `pageUrl`: the one page that was gone, where the route has others. It comes last, for a route without any is gone as a whole. */
export function storeDeadRoute(route: Exclude<DeadRouteEntry, string>, pageUrl = ""): void {
  storedRoutes.update((entries) => [...without(entries, [route.key, pageUrl]), route, ...(pageUrl ? [pageUrl] : [])].slice(-mostKept));
}

export function dropDeadRoutes(keys: readonly string[]): void {
  storedRoutes.update((entries) => without(entries, keys));
}

function without(entries: readonly DeadRouteEntry[], keys: readonly string[]): DeadRouteEntry[] {
  return entries.filter((entry) => !keys.includes(typeof entry === "string" ? entry : entry.key));
}

/** Tells when another window has found one. */
export const onDeadRoutesChange = storedRoutes.subscribe;
