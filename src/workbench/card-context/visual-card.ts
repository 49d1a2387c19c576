import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";

const pickedElementSchema = z.object({
  route: z.string(),
  selector: z.string(),
  tagName: z.string(),
  textSnippet: z.string(),
  componentName: z.string(),
  /** With forward slashes only. */
  filePath: z.string().nullable(),
  line: z.number().nullable(),
  /** The stylesheets that the file brings with it. */
  styleFiles: z.array(z.string()).optional(),
  /** 1: the page named the file, 2: a component's name led to it, 3: words of the address or the test id did. */
  resolutionTier: z.literal([1, 2, 3]),
  apiEndpoints: z.array(z.string()),
  schemaModels: z.array(z.string()),
  capturedAt: z.number(),
});

/** An element of the running page and the source it comes from. */
export type PickedElementRef = z.infer<typeof pickedElementSchema>;

const visualCardSchema = z.object({
  cardId: z.string(),
  slug: z.string(),
  title: z.string(),
  route: z.string(),
  /** In use: planning, partially_coded, needs_testing, complete_tested, fault. */
  status: z.string(),
  progressPct: z.number(),
  files: z.array(z.string()),
  /** Planned files that don't exist yet. */
  ghostPlannedFiles: z.array(z.string()),
  /** Files that other sections use as well. */
  sharedSpineFiles: z.array(z.string()),
  activeWorktreePath: z.string().nullable(),
  activeWorktreeBranch: z.string().nullable(),
  assignedBotId: z.string().nullable(),
  assignedBotName: z.string().nullable(),
  hasRuntimeFault: z.boolean(),
  lastFaultSummary: z.string().nullable(),
  lastGreenCheckpointTag: z.string().nullable(),
  scopeLockEnabled: z.boolean(),
  activePreviewRole: z.string(),
  pickedElement: pickedElementSchema.nullable(),
  updatedAt: z.number(),
});

/** The section of an app that the owner works on: a route or a part of a page, with its files. */
export type VisualIdeCard = z.infer<typeof visualCardSchema>;

export const cardContextSchema = z.object({
  activeCard: visualCardSchema.nullable(),
  /** The newest git checkpoint at which the workspace was known to work. */
  lastGreenCheckpointTag: z.string().nullable(),
  projectId: z.string().optional(),
});

export type CardContextSnapshot = z.infer<typeof cardContextSchema>;

/** The last one, with what the owner has locked or picked in other projects. */
export const storedContextSchema = cardContextSchema.extend({ elsewhere: entriesOf(cardContextSchema).optional() });

/** A whole card from what is given; the lock and the preview role outlast a change of card that doesn't name them. */
export function completeCard(given: Partial<VisualIdeCard>, before: CardContextSnapshot): VisualIdeCard {
  const { progressPct } = given;
  return {
    cardId: given.cardId || given.slug || "card_root",
    slug: given.slug || given.cardId || "root",
    title: given.title || "Workspace",
    route: given.route || "/",
    status: given.status || "planning",
    progressPct: Number.isFinite(progressPct) ? Math.min(100, Math.max(0, Number(progressPct))) : 0,
    files: distinct(given.files),
    ghostPlannedFiles: distinct(given.ghostPlannedFiles),
    sharedSpineFiles: distinct(given.sharedSpineFiles),
    activeWorktreePath: given.activeWorktreePath ?? null,
    activeWorktreeBranch: given.activeWorktreeBranch ?? null,
    assignedBotId: given.assignedBotId ?? null,
    assignedBotName: given.assignedBotName ?? null,
    hasRuntimeFault: Boolean(given.hasRuntimeFault),
    lastFaultSummary: given.lastFaultSummary ?? null,
    lastGreenCheckpointTag: given.lastGreenCheckpointTag ?? before.lastGreenCheckpointTag,
    scopeLockEnabled: given.scopeLockEnabled ?? before.activeCard?.scopeLockEnabled ?? false,
    activePreviewRole: given.activePreviewRole ?? before.activeCard?.activePreviewRole ?? "owner",
    pickedElement: given.pickedElement ?? null,
    updatedAt: given.updatedAt ?? Date.now(),
  };
}

/** The files that the AI may write while it works on the card. What the owner points at is among them with its looks, also where others share it. */
export function getCardScopedFiles(card: VisualIdeCard | null): string[] {
  const files = card ? distinct([...card.files, ...card.ghostPlannedFiles]) : [];
  // A card that knows no files confines nothing.
  return files.length > 0 ? distinct([...files, pickedFileOf(card), ...(card?.pickedElement?.styleFiles ?? [])]) : files;
}

/** Whether edits are held to the card's files. The lock goes on to the next card, which may know none. */
export function isHeldToCard(card: VisualIdeCard | null): boolean {
  return card !== null && card.scopeLockEnabled && getCardScopedFiles(card).length > 0;
}

/** "" unless the page itself has named it: a guess by words is none. */
export function pickedFileOf(card: VisualIdeCard | null): string {
  const { pickedElement } = card ?? {};
  return (pickedElement?.resolutionTier === 1 && pickedElement.filePath) || "";
}

/** Whether the owner's prompts are about the card, and not only about the project. */
export function isAboutCard(card: VisualIdeCard | null): card is VisualIdeCard {
  return Boolean(card?.scopeLockEnabled || card?.pickedElement);
}

function distinct(files: readonly string[] = []): string[] {
  return [...new Set(files)].filter(Boolean);
}
