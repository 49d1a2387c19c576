import { z } from "zod";
import { changeTimesSchema } from "../stored/merge-copies.ts";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const scope = z.enum(["project", "global"]);

/** Of one line that the owner draws. */
export const mostMarkupPoints = 2000;

export const ideaMarkupSchema = z.object({
  id: z.string().optional(),
  /** In shares of the picture's width and height. */
  points: z.array(z.object({ x: z.number(), y: z.number() })).max(mostMarkupPoints),
  note: z.string().optional(),
});

export const ideaCardSchema = z.object({
  id: z.string().min(1),
  scope,
  tray: z.string(),
  status: z.enum(["unassigned", "pinned", "building", "shipped"]),
  title: z.string(),
  note: z.string(),
  sourceUrl: z.string().optional(),
  imageDataUrl: z.string().optional(),
  pinnedSectionSlug: z.string().nullable(),
  pinnedSectionTitle: z.string().nullable(),
  starred: z.boolean(),
  tags: z.array(z.string()),
  swatches: z.array(z.string()),
  /** By their ids, lines that are drawn in two browsers at once both stay. Older ones have none, and get the same everywhere. */
  goldMarkup: z.array(ideaMarkupSchema).transform((lines) => lines.map((line, index) => ({ ...line, id: line.id ?? `line_${index}` }))),
  createdAt: z.number(),
  updatedAt: z.number(),
  partTimes: changeTimesSchema.optional(),
});

export type IdeaScope = z.infer<typeof scope>;
/** An idea for the owner's app. */
export type IdeaCard = z.infer<typeof ideaCardSchema>;

/** Ideas of a project, and those that belong to none. The one saved last stands first. */
export interface IdeaOperations {
  ideaBucketList(request: { cwd: string; scope: IdeaScope }): Promise<Outcome<{ cards: IdeaCard[] }>>;
  /** What other windows have changed of it stays, and so does a picture that doesn't come along. Null for one that was deleted since. */
  ideaBucketSave(request: { cwd: string; scope: IdeaScope; card: IdeaCard }): Promise<Outcome<{ card: IdeaCard | null }>>;
  ideaBucketDelete(request: { id: string; scope: IdeaScope; cwd: string }): Promise<Outcome>;
}

export const ideaArguments: ArgumentSchemas<IdeaOperations> = {
  ideaBucketList: z.tuple([z.object({ cwd: z.string(), scope })]),
  ideaBucketSave: z.tuple([z.object({ cwd: z.string(), scope, card: ideaCardSchema })]),
  ideaBucketDelete: z.tuple([z.object({ id: z.string(), scope, cwd: z.string() })]),
};
