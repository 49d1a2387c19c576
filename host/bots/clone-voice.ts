/*
 * Uploads one recording as a multipart form and returns the id that the answer names. Where the
 * service refuses, the error carries its own explanation if that can be read, and otherwise the
 * status.
 */
import { basename } from "node:path";
import { z } from "zod";
import { mediaTypeOfFile } from "../media/media-types.ts";

const clonedVoicePatienceMs = 120_000;
const clonedSchema = z.object({ voice_id: z.string().min(1) });
/**
 * The explanation comes in two shapes, and both end as a plain string: `{"detail":"No"}` and
 * `{"detail":{"message":"No"}}` each give "No".
 */
const refusalSchema = z.object({ detail: z.union([z.string(), z.object({ message: z.string() }).transform(({ message }) => message)]) });

interface Recording {
  botName: string;
  path: string;
  content: Buffer;
}

/** ElevenLabs learns the voice of the recording; answers the id under which the owner's account has it. */
export async function cloneVoice(service: string, key: string, { botName, path, content }: Recording): Promise<string> {
  if (!key.trim()) throw new Error("there is no ElevenLabs key in the settings");
  const form = new FormData();
  form.set("name", botName);
  form.set("files", new File([new Uint8Array(content)], basename(path), { type: mediaTypeOfFile(path) }));
  // No content type is set here, because fetch has to write it itself with the boundary of the
  // form.
  const response = await fetch(`${service}/v1/voices/add`, {
    method: "POST", headers: { "xi-api-key": key.trim() }, body: form, signal: AbortSignal.timeout(clonedVoicePatienceMs),
  });
  // A body that isn't JSON becomes null, so that a refused request still reaches the message with
  // the status.
  const answer: unknown = await response.json().catch(() => null);
  if (!response.ok) throw new Error(refusalSchema.safeParse(answer).data?.detail ?? `it answered with status ${response.status}`);
  return clonedSchema.parse(answer).voice_id;
}
