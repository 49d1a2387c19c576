/*
 * Keeps the owner's own connectors in a stored list, where each is known by its id. A second
 * record, under another key, holds connectors as well, and shareConnectors passes it on to that
 * list. Both are read through the same schema.
 */
import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import { moveToList } from "#platform/storage/move-to-list.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { AppConnector } from "./connector-types.ts";

const text = z.string();
/**
 * Parsing strips keys that aren't named here. The compiler doesn't ask for an optional field that
 * is missing, so whoever adds one to AppConnector must add it here too.
 */
const connectorSchema: z.ZodType<AppConnector> = z.object({
  id: text, officialProviderId: text.optional(), name: text, category: text, icon: text,
  tier: z.enum(["zero_config", "flagship", "universal_bridge", "custom_generated"]), shortDescription: text, authType: z.enum(["zero_config", "api_key"]),
  secretLabel: text, placeholder: text, docsUrl: text, oauthPortalUrl: text.optional(), defaultTools: z.array(text),
  scopes: z.array(z.object({ id: text, defaultEnabled: z.boolean(), lockedHumanApproval: z.boolean() })),
});

const idOf = ({ id }: AppConnector) => id;

/** Connectors that the owner has made himself. */
export const customConnectors = storedList<AppConnector>({ key: "daravor_own_connectors_v1", schema: connectorSchema, idOf });

const ofThisBrowser = storedRecord<readonly AppConnector[]>({
  key: "daravor_custom_generated_connectors_v1", schema: entriesOf(connectorSchema), initial: [],
});

export function shareConnectors(): void {
  moveToList(ofThisBrowser, customConnectors, idOf);
}
