import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const deadRouteSchema = z.union([
  z.string().min(1),
  z.object({ key: z.string().min(1), fallbackUrl: z.string().optional() }),
]);

/** A page that is gone: its route key, with the address to open instead where one is known. */
type DeadRouteEntry = z.infer<typeof deadRouteSchema>;

const storedRoutes = storedRecord<readonly DeadRouteEntry[]>({
  key: "vyra_known_404_routes_v1",
  schema: entriesOf(deadRouteSchema),
  initial: [],
});

export const readDeadRoutes = storedRoutes.getState;

export function storeDeadRoute(key: string, fallbackUrl: string): void {
  storedRoutes.update((entries) => [...without(entries, key), { key, fallbackUrl }]);
}

export function dropDeadRoute(key: string): void {
  storedRoutes.update((entries) => without(entries, key));
}

function without(entries: readonly DeadRouteEntry[], key: string): DeadRouteEntry[] {
  return entries.filter((entry) => (typeof entry === "string" ? entry : entry.key) !== key);
}

/** Tells when another window has found one. */
export const onDeadRoutesChange = storedRoutes.subscribe;
