import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

/** Exactly one of the three tells the content. */
export const mediaAttachmentSchema = z.object({
  name: z.string(),
  /** A file that the owner has opened to the studio already; it stays where it is. */
  filePath: z.string().optional(),
  dataUrl: z.string().optional(),
  textContent: z.string().optional(),
});
const documentSchema = z.object({ dataUrl: z.string().optional(), filePath: z.string().optional() });
const fileSchema = z.object({ filePath: z.string() });

export type MediaAttachment = z.infer<typeof mediaAttachmentSchema>;
export type StoredMedia = Outcome<{ mediaUrl: string; filePath: string }>;

/** The files that go with messages. Large ones travel by `mediaUploadPath`, not through the socket. */
export interface MediaOperations {
  saveMediaAttachment(attachment: MediaAttachment): Promise<StoredMedia>;
  /** "" for a document without a text layer. */
  extractPdfText(document: z.infer<typeof documentSchema>): Promise<{ text: string }>;
  /** "" for what is gone, too large or no text. */
  readTextFile(file: z.infer<typeof fileSchema>): Promise<{ text: string }>;
  /** What requests to the bridge must carry: `mediaReadToken` in the address of media, `token` in all others. */
  getBridgeAuthToken(): Promise<Outcome<{ token: string; mediaReadToken: string }>>;
}

export const mediaArguments: ArgumentSchemas<MediaOperations> = {
  saveMediaAttachment: z.tuple([mediaAttachmentSchema]),
  extractPdfText: z.tuple([documentSchema]),
  readTextFile: z.tuple([fileSchema]),
  getBridgeAuthToken: z.tuple([]),
};
