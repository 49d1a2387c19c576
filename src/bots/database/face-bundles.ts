import { z } from "zod";
import { faceBundleSchema, faceCategories, type FaceBundle } from "#common/bots/face-bundle.ts";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { computeFaceUrlHash } from "../faces/portrait-addresses.ts";
import { changeDocument, readDocument } from "./bot-documents.ts";

/** A portrait of the owner's own. */
const libraryEntrySchema = z.object({
  /** The portrait's `computeFaceUrlHash`. */
  id: z.string(),
  url: z.string().startsWith("data:image/"),
  category: z.enum(faceCategories),
  /** Whom it was made for. */
  botId: z.string().optional(),
  /** What it shows. */
  prompt: z.string().optional(),
  /** Where the host keeps it. */
  fileName: z.string().optional(),
  createdAt: z.number(),
});
export type CustomFaceEntry = z.infer<typeof libraryEntrySchema>;

interface CustomFaces {
  byBotId: Readonly<Record<string, FaceBundle>>;
  /** By `computeFaceUrlHash` of the portrait. */
  byUrlHash: Readonly<Record<string, FaceBundle>>;
  /** Newest first. */
  library: readonly CustomFaceEntry[];
}

const bundleSchema = z.unknown().transform((bundle, context) => sanitizeFaceBundle(bundle) ?? (context.addIssue("This is no face."), z.NEVER));
const bundlesSchema = z.object({ byBotId: entriesByName(bundleSchema), byUrlHash: entriesByName(bundleSchema) });
const librarySchema = z.object({ entries: entriesOf(libraryEntrySchema) });

const faces = observable<CustomFaces>({ byBotId: {}, byUrlHash: {}, library: [] });
/** The faces that are the owner's own. They come a moment after the studio has opened. */
export const customFaces: Observable<CustomFaces> = faces;

/** The owner's own, and those that come with the studio. */
const pictureAddress = /^(?:data:image\/|vyra-asset:\/\/|\/models\/)/;

let loading: Promise<void> | undefined;

/** Brings them from the browser's store, with the first call. What was saved meanwhile stays. */
export function loadCustomFaces(): Promise<void> {
  loading ??= load();
  return loading;
}

async function load(): Promise<void> {
  const [bundles, library] = await Promise.all([readDocument("face_bundles_v1"), readDocument("custom_face_library_v1")]);
  const stored = bundlesSchema.safeParse(bundles.ok && bundles.value).data;
  const entries = librarySchema.safeParse(library.ok && library.value).data?.entries ?? [];
  if (!stored && entries.length === 0) return;
  faces.update((current) => ({
    byBotId: { ...stored?.byBotId, ...current.byBotId },
    byUrlHash: { ...stored?.byUrlHash, ...current.byUrlHash },
    library: current.library.length > 0 ? current.library : entries,
  }));
}

/** The owner's portraits as they are stored now: he may have made some in another window. */
export async function getCustomFaceLibraryEntries(): Promise<readonly CustomFaceEntry[]> {
  await loadCustomFaces();
  const read = await readDocument("custom_face_library_v1");
  const stored = librarySchema.safeParse(read.ok && read.value).data;
  if (stored) faces.update((current) => ({ ...current, library: stored.entries }));
  return faces.getState().library;
}

/** Only what belongs into a face; null where that is none. */
export function sanitizeFaceBundle(bundle: unknown): FaceBundle | null {
  const { data } = faceBundleSchema.safeParse(bundle);
  if (!data || !isPicture(data.neutral)) return null;
  const fields = Object.entries(data).filter(([name, value]) => name === "calibration" || name.startsWith("_") || isPicture(value));
  return Object.fromEntries(fields) as FaceBundle;
}

function isPicture(value: unknown): boolean {
  return typeof value === "string" && isOwnPicture(value);
}

export function isOwnPicture(address: string): boolean {
  return pictureAddress.test(address);
}

/** The face that goes with a portrait, else the bot's own where it has this portrait or none is asked for. */
export function getCustomFaceBundle(botId: string, portrait = ""): FaceBundle | null {
  const { byBotId, byUrlHash } = faces.getState();
  const hash = computeFaceUrlHash(portrait);
  const fits = (bundle: FaceBundle | null) => (bundle && (!portrait || computeFaceUrlHash(bundle.neutral) === hash) ? bundle : null);
  return byUrlHash[hash] ?? fits(byBotId[botId] ?? null)
    ?? (hash ? readFromPageStore(`daravor_face_bundle_${hash}`) : null)
    ?? (botId ? fits(readFromPageStore(`daravor_custom_frames_${botId}`)) : null);
}

function readFromPageStore(key: string): FaceBundle | null {
  try {
    return sanitizeFaceBundle(JSON.parse(keyValueStore.read(key) ?? "null"));
  } catch {
    return null;
  }
}

/** Null takes the bot's face away; its portrait keeps it. Finishes when it is stored, or can't be. */
export async function saveCustomFaceBundle(botId: string, portrait: string, bundle: FaceBundle | null): Promise<void> {
  const face = sanitizeFaceBundle(bundle);
  const hash = face && Object.keys(face).length > 1 ? computeFaceUrlHash(portrait || face.neutral) : "";
  const change = ({ byBotId: { [botId]: _before, ...others }, byUrlHash }: Pick<CustomFaces, "byBotId" | "byUrlHash">) => ({
    byBotId: face && botId ? { ...others, [botId]: face } : others,
    byUrlHash: face && hash ? { ...byUrlHash, [hash]: face } : byUrlHash,
  });
  faces.update((current) => ({ ...current, ...change(current) }));
  // Other windows may have saved theirs.
  await changeDocument("face_bundles_v1", (stored) => ({
    ...change(bundlesSchema.safeParse(stored).data ?? { byBotId: {}, byUrlHash: {} }), updatedAt: Date.now(),
  }));
}

/** Gives back what the portrait's pictures in the page's store were. */
export async function forgetFace(hash: string): Promise<Readonly<Record<string, unknown>>> {
  const key = `daravor_face_bundle_${hash}`;
  const stored = readFromPageStore(key) ?? {};
  keyValueStore.remove(key);
  const without = ({ [hash]: _forgotten, ...others }: CustomFaces["byUrlHash"]) => others;
  faces.update((current) => ({ ...current, byUrlHash: without(current.byUrlHash) }));
  await changeDocument("face_bundles_v1", (kept) => {
    const { byBotId, byUrlHash } = bundlesSchema.safeParse(kept).data ?? { byBotId: {}, byUrlHash: {} };
    return { byBotId, byUrlHash: without(byUrlHash), updatedAt: Date.now() };
  });
  return stored;
}

/** Other windows may have added theirs: the change gets what is stored, and may be called twice. */
export async function changeCustomFaceLibrary(change: (entries: readonly CustomFaceEntry[]) => readonly CustomFaceEntry[]): Promise<void> {
  await loadCustomFaces();
  faces.update((current) => ({ ...current, library: change(current.library) }));
  await changeDocument("custom_face_library_v1", (stored) => {
    const entries = change(librarySchema.safeParse(stored).data?.entries ?? []);
    faces.update((current) => ({ ...current, library: entries }));
    return { entries, updatedAt: Date.now() };
  });
}
