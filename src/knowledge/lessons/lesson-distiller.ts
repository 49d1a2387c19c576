import { redactSecrets } from "#common/guards/data-safety/redact-secrets.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import type { FrontierEditTaintMap } from "./edit-taint.ts";
import { classifyTrainingProvenance, type ProvenanceVerdict } from "./training-provenance.ts";

type FailureCategory = "typescript_compile" | "database_runtime" | "rust_compile" | "test_or_runtime";

export interface DistilledLesson extends ProvenanceVerdict {
  ok: true;
  title: string;
  failureCategory: FailureCategory;
  normalizedErrorSignature: string;
  lessonMarkdown: string;
  /** "" when none was given. */
  stackFingerprint: string;
  executionVerified: true;
}

interface LessonRefusal extends ProvenanceVerdict {
  ok: false;
  reason: string;
  executionVerified: false;
}

const stop = "[^\\s\"'`<>|]";
const scrubbed: readonly [RegExp, string][] = [
  [/\[REDACTED_(?:KEY|JWT)\]/g, "<API_KEY>"],
  [/(?<=:\/\/)[^\s/:@]{0,100}:\[REDACTED\](?=@)|\[REDACTED\]/g, "<SECRET>"],
  // Only from its beginning on: else a long word is read anew for each of its letters.
  [/(?<![\w.%+-])[\w.%+-]+@[a-z\d.-]+\.[a-z]{2,}/gi, "<EMAIL>"],
  // Many folders are called by their owner's whole name.
  [/(?<![a-z])([a-z]:\\Users)\\[^\\\n"'`<>|]{1,64}(?=\\)/gi, "$1\\owner"],
  [new RegExp(`(?<![a-z])[a-z]:\\\\(?:[^\\s"'\`<>|\\\\]+\\\\)+${stop}+`, "gi"), "<PATH>"],
  // "src/pages/home/Home.tsx" is a file of the project, and "-I/home/ann" an option with a path.
  [new RegExp(`(?:(?<![\\w.~@)\\]}-])|(?<=\\s-[A-Z]))/(?:Users|home|var|etc|opt|srv)/${stop}+`, "g"), "<PATH>"],
];

/** A text without what belongs to one person or computer. */
export function scrubLessonText(text: string): string {
  return scrubbed.reduce((result, [pattern, placeholder]) => result.replace(pattern, placeholder), redactSecrets(text)).trim();
}

/** What a failed command and the passing one after it teach: this error, mended so, proved by that. */
export function distillVerifiedLesson({
  failedExitCode, passedExitCode, editedFiles, generatorModelId, taintMap, failedStderr, fixSummary, passedCommand, stackFingerprint = "",
}: {
  failedExitCode: number;
  passedExitCode: number;
  editedFiles: readonly string[];
  generatorModelId: string;
  taintMap?: FrontierEditTaintMap;
  failedStderr: string;
  fixSummary: string;
  passedCommand: string;
  stackFingerprint?: string;
}): DistilledLesson | LessonRefusal {
  if (failedExitCode === 0) return refusal("NO_PRIOR_FAILURE: Cannot distill outcome lesson without a failing baseline command.");
  if (passedExitCode !== 0) return refusal("NOT_YET_PASSING: Post-edit verification command did not pass (exitCode !== 0).");
  if (editedFiles.length === 0) return refusal("NO_EDITED_FILES: Transition requires at least one edited file between FAIL and PASS.");

  const trigger = triggerLineOf(failedStderr);
  const failureCategory = categoryOf(trigger);
  const normalizedErrorSignature = signatureOf(trigger);
  return {
    ok: true,
    title: `Verified Fix (${failureCategory}): ${firstCharacters(normalizedErrorSignature, 80)}`,
    failureCategory,
    normalizedErrorSignature,
    lessonMarkdown: [
      `**Verified Pattern (${failureCategory})**`,
      `- Trigger: \`${normalizedErrorSignature}\``,
      `- Resolution: ${firstCharacters(scrubLessonText(fixSummary), 420)}`,
      `- Verified via: \`${firstCharacters(scrubLessonText(passedCommand), 80)}\` (exit 0)`,
    ].join("\n"),
    stackFingerprint,
    executionVerified: true,
    ...classifyTrainingProvenance({ generatorModelId, touchedFiles: editedFiles, taintMap }),
  };
}

/** One text for an error, whichever names and numbers it comes with. */
export function errorSignatureOf(output: string): string {
  return signatureOf(triggerLineOf(output));
}

function refusal(reason: string): LessonRefusal {
  return { ok: false, reason, executionVerified: false, trainingEligible: false, trainingProvenance: "local_open_weights_verified" };
}

function triggerLineOf(output: string): string {
  const text = scrubLessonText(output);
  const lines = text.split(/\r?\n/).map((line) => line.trim());
  return lines.find((line) => /error|failed|exception|sqlite|cannot|(?<![a-z])ts\d+/i.test(line)) ?? firstCharacters(text, 180);
}

function signatureOf(trigger: string): string {
  const signature = trigger.replace(/'[^']{1,64}'/g, "'<STR>'").replace(/"[^"]{1,64}"/g, '"<STR>"').replace(/\b\d+\b/g, "#");
  return firstCharacters(signature, 200);
}

function categoryOf(trigger: string): FailureCategory {
  if (/(?<![a-z])ts\d+/i.test(trigger)) return "typescript_compile";
  if (/sqlite|prisma|postgres/i.test(trigger)) return "database_runtime";
  return /cargo|rustc|error\[E\d+\]/i.test(trigger) ? "rust_compile" : "test_or_runtime";
}
