import type { CodeBlueprint, FrameworkDoc } from "../hive-types.ts";

const released = "2026-01-01T00:00:00.000Z";

/** The first one serves where nothing fits. */
export const builtInCodeBlueprints: readonly [CodeBlueprint, ...CodeBlueprint[]] = [
  {
    blueprintHash: "built_in_typescript_result",
    stackCategory: "typescript-node",
    patternSummary: "A function that answers with its value or with a reason, instead of throwing",
    dependenciesJson: [],
    codeTemplate: `type Result<Value> = { ok: true; value: Value } | { ok: false; error: string };

export async function readJson(response: Response): Promise<Result<unknown>> {
  if (!response.ok) return { ok: false, error: \`The service answered with status \${response.status}.\` };
  try {
    return { ok: true, value: await response.json() };
  } catch {
    return { ok: false, error: "The service sent no JSON." };
  }
}
`,
    compilerVerifiedCount: 1,
    failCount: 0,
    updatedAt: released,
  },
  {
    blueprintHash: "built_in_react_form",
    stackCategory: "react-typescript-form",
    patternSummary: "A form that saves once at a time and shows why it could not",
    dependenciesJson: ["react"],
    codeTemplate: `import { useActionState } from "react";

export function NameForm({ save }: { save: (name: string) => Promise<string | null> }) {
  const [error, submit, isSaving] = useActionState((_last: string | null, form: FormData) => save(String(form.get("name"))), null);
  return (
    <form action={submit}>
      <label>Name <input name="name" required /></label>
      <button disabled={isSaving}>Save</button>
      {error && <p role="alert">{error}</p>}
    </form>
  );
}
`,
    compilerVerifiedCount: 1,
    failCount: 0,
    updatedAt: released,
  },
];

export const builtInFrameworkDocs: readonly FrameworkDoc[] = [
  {
    docId: "built_in_typescript_strict",
    libraryName: "typescript",
    versionTag: "5",
    topicSlug: "strict-null-checks",
    title: "Values that may be missing",
    compactMarkdown: "Under `strict`, test a value before you use it: `if (!user) return;`, `user?.name`, `name ?? \"\"`. "
      + "Never silence the compiler with `!` or `as`: a type guard `(value): value is User => …` proves the same at run time.",
  },
  {
    docId: "built_in_react_effects",
    libraryName: "react",
    versionTag: "19",
    topicSlug: "effects",
    title: "When to use an effect",
    compactMarkdown: "An effect connects a component with something outside React, and returns what ends that. "
      + "What follows from props and state is computed while rendering; what a click causes belongs into its handler. "
      + "List everything that the effect reads among its dependencies.",
  },
];
