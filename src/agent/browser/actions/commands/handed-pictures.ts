/*
 * Picks from the files that a command hands over those that end like a picture, and redraws each
 * as an image for a model's request. Only the first six paths are tried, and one that can't be
 * fetched, redrawn or read drops out without a word.
 */
import { readDataUrl, type RequestImage } from "#models/clients/request-messages.ts";
import { toDataUrl } from "#platform/data-url.ts";
import { fetchLocalFile } from "#platform/fetch-local-file.ts";
import { redrawPicture } from "#platform/redraw-picture.ts";
import type { ToolStep } from "../tool-step.ts";
import { filesHandedBy } from "./handed-documents.ts";
import { readingOf } from "./read-command.ts";

const picture = /\.(?:gif|jpe?g|png|webp)$/i;
const [mostShown, longestSide] = [6, 1000];

/** The pictures that a command gives to a program which may send them: "cup-2.png" may show the payroll. */
export async function findHandedPictures(step: Pick<ToolStep, "action" | "task" | "readCommand">): Promise<RequestImage[]> {
  const reading = await readingOf(step);
  const paths = reading ? filesHandedBy(reading).filter((path) => picture.test(path)).slice(0, mostShown) : [];
  // Each path has its own catch: one broken picture gives an empty list, where it would otherwise
  // reject the whole Promise.all.
  const drawn = paths.map((path) => draw(`${reading?.files.folder}/${path}`).catch(() => []));
  return (await Promise.all(drawn)).flat();
}

async function draw(path: string): Promise<RequestImage[]> {
  const file = await fetchLocalFile(path);
  const dataUrl = file && (await redrawPicture(await toDataUrl(file), longestSide));
  const image = dataUrl && readDataUrl(dataUrl);
  return image ? [image] : [];
}
