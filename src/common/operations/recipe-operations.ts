import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

export const recipePackSchema = z.object({
  /** The address of the exchange that has told them. */
  exchange: z.string().min(1),
  playbooks: z.array(z.looseObject({ playbookId: z.string() })).max(2000),
});
export type RecipePack = z.infer<typeof recipePackSchema>;

/** What the exchange has told of how to work. The owner's computer keeps it for the next start; a browser's store never does. */
export interface RecipeOperations {
  /** Null where nothing is kept. */
  hiveGetOwnerLocalPlaybooks(): Promise<RecipePack | null>;
  /** In place of what was kept before. */
  hiveSyncBootstrapPackToDisk(pack: RecipePack): Promise<void>;
}

export const recipeArguments: ArgumentSchemas<RecipeOperations> = {
  hiveGetOwnerLocalPlaybooks: z.tuple([]),
  hiveSyncBootstrapPackToDisk: z.tuple([recipePackSchema]),
};
