import { z } from "zod";
import type { AppFile } from "#bots/apps/page/let-save.ts";
import { downloadAddress, downloadFile } from "../../kit/download-text.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** Opened, they only show something. A page that is saved and opened would be free to send away what the app knows. */
const documents = /\.(?:csv|tsv|txt|md|json|ics|vcf|pdf|png|jpe?g|gif|webp|docx?|xlsx?|od[st]|rtf)$/i;
const fileSchema = z.object({
  name: z.string().max(200),
  content: z.union([z.instanceof(Blob), z.string().startsWith("data:")]),
}) satisfies z.ZodType<AppFile>;

/** Gives the owner the file for which he has pressed a button in a bot's app. */
export function saveAppFile(given: unknown): void {
  const { data: file } = fileSchema.safeParse(given);
  if (!file) return;
  const { content } = file;
  const type = typeof content === "string" ? content.slice(0, content.indexOf(",")) : content.type;
  // "Sales 12.2026" has no ending.
  const name = /\.\w*[a-z]\w*$/i.test(file.name) ? file.name : `${file.name || "export"}.${/csv|json|pdf|png|jpeg/.exec(type)?.[0] ?? "txt"}`;
  if (!documents.test(name)) showToast(`“${name}” wasn't saved: an app can only give you documents, pictures and tables. Ask its bot for the file in the chat.`, { tone: "failed" });
  else if (typeof content === "string") downloadAddress(name, content);
  else downloadFile(name, content);
}
