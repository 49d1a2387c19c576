import { z } from "zod";
import { lessonScope } from "#common/operations/recall-operations.ts";
import { checksumOf } from "#common/text/checksum.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { errorSignatureOf, type DistilledLesson } from "./lesson-distiller.ts";

const metadataSchema = z.object({ errorSignature: z.string(), projectId: z.string() });
/** What was expected somewhere says nothing of other projects. */
const expectation = /^assert|expected/i;
const mostCompared = 20;
const mostWords = 12;

/** Keeps a lesson on this computer. A later one for the same error of the project takes its place. */
export async function keepLesson(lesson: DistilledLesson, projectId: string): Promise<void> {
  const { title, lessonMarkdown, normalizedErrorSignature: errorSignature, failureCategory, trainingEligible, trainingProvenance } = lesson;
  await getShellBridge()?.invoke("recall:fts5-upsert", {
    docId: `lesson_${checksumOf(`${projectId} ${errorSignature}`)}`,
    scope: lessonScope,
    title,
    body: lessonMarkdown,
    metadataJson: JSON.stringify({ errorSignature, projectId, failureCategory, trainingEligible, trainingProvenance }),
  });
}

/** How the same error was mended the last time, best in the same project; "" when nothing is known of it. */
export async function recallLesson(output: string, projectId: string): Promise<string> {
  const signature = errorSignatureOf(output);
  const query = wordsIn(signature).slice(0, mostWords).join(" ");
  const found = query ? await getShellBridge()?.invoke("recall:fts5-search", { query, scopeFilter: lessonScope, limit: mostCompared }) : undefined;
  const known = (found?.hits ?? []).flatMap(({ body, metadataJson }) => {
    const metadata = readMetadata(metadataJson);
    return metadata?.errorSignature === signature ? [{ body, isOwn: metadata.projectId === projectId }] : [];
  });
  const lesson = known.find(({ isOwn }) => isOwn) ?? (expectation.test(signature) ? undefined : known[0]);
  return lesson?.body ?? "";
}

function readMetadata(text: string): z.infer<typeof metadataSchema> | undefined {
  return metadataSchema.safeParse(parseJson(text)).data;
}
