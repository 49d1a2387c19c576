import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const textsSchema = z.record(z.string(), z.string());

/** What has changed, by key, and the number of the last of these changes. */
export const ownersStoreNewsSchema = z.object({ number: z.number(), texts: textsSchema });
export type OwnersStoreNews = z.infer<typeof ownersStoreNewsSchema>;

/** What the page keeps for the owner, and not for one browser: each browser has a copy. */
export interface OwnersStoreOperations {
  /** Lays the texts over what others have changed, and tells them. Gives back those that are no longer as they came. */
  ownersStoreSave(texts: z.infer<typeof textsSchema>): Promise<OwnersStoreNews>;
  /** All that has changed after the change with this number. */
  ownersStoreFind(request: { since: number }): Promise<OwnersStoreNews>;
}

export const ownersStoreArguments: ArgumentSchemas<OwnersStoreOperations> = {
  ownersStoreSave: z.tuple([textsSchema]),
  ownersStoreFind: z.tuple([z.object({ since: z.number() })]),
};
