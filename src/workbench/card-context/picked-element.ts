/*
 * Works out which component and source file an element of the live page comes from, and builds the
 * reference to it. Four finders are tried in turn and the first result wins; the last one always
 * gives a result, though its file may be null. The first two take the path from what the page
 * says, without looking it up among the candidate files, while the other two choose from those
 * files. The file found then feeds the guesses of endpoints and models.
 */
import { firstCharacters } from "#common/text/first-characters.ts";
import { guessApiEndpoints, guessSchemaModels } from "./breadcrumb-guesses.ts";
import type { PickedElementRef } from "./visual-card.ts";

/** What the element picker found on the live page, and where its source may lie. */
export interface PickedElementProbe {
  route: string;
  selector: string;
  tagName?: string;
  textSnippet?: string;
  /** "<path>" or "<path>:<line>", where the app's build writes the source into its elements. */
  dataVyraSource?: string;
  /** "at <Component> (<file>:<line>)", from a development build. */
  debugOwnerStack?: string;
  /** Innermost first. */
  fiberComponentNames?: readonly string[];
  dataTestId?: string;
  candidateWorkspaceFiles: readonly string[];
  knownApiEndpoints?: readonly string[];
  knownSchemaModels?: readonly string[];
}

type Source = Pick<PickedElementRef, "componentName" | "filePath" | "line" | "resolutionTier">;

const snippetLength = 120;
const sourceExtension = /\.(?:tsx|jsx|ts|js)$/i;

/** Finds the source file of an element: where the page names it, else by component names, else by words. */
export function resolvePickedElement(probe: PickedElementProbe): PickedElementRef {
  const files = probe.candidateWorkspaceFiles.map(withForwardSlashes);
  // Leaves out lower-case tags such as "div" and one-letter names, which as parts of file names
  // would match nearly anything.
  const names = (probe.fiberComponentNames ?? [])
    .map((name) => name.trim())
    .filter((name) => /^[A-Z][\w$]{1,64}$/.test(name));
  const source =
    fromSourceAttribute(probe.dataVyraSource) ??
    fromOwnerStack(probe.debugOwnerStack) ??
    fromComponentNames(names, files) ??
    fromWords(probe, names, files);
  const route = probe.route.trim() || "/";
  return {
    route,
    selector: probe.selector,
    tagName: probe.tagName || "div",
    textSnippet: firstCharacters(probe.textSnippet ?? "", snippetLength),
    ...source,
    apiEndpoints: guessApiEndpoints(route, source.filePath ?? "", probe.knownApiEndpoints),
    schemaModels: guessSchemaModels(route, source.filePath ?? "", probe.knownSchemaModels),
    capturedAt: Date.now(),
  };
}

function fromSourceAttribute(attribute = ""): Source | null {
  // Some builds write the column as well.
  const [, path = "", line] = /^(.*?)(?::(\d+)(?::\d+)?)?$/s.exec(attribute.trim()) ?? [];
  if (!path) return null;
  const filePath = withForwardSlashes(path);
  const componentName = baseName(filePath).replace(/\.[a-z\d]+$/i, "") || "Component";
  return { componentName, filePath, line: line ? Number(line) : null, resolutionTier: 1 };
}

function fromOwnerStack(stack = ""): Source | null {
  const found = /\bat\s+([A-Z][\w$]*)\s*\(([^()\s]+\.(?:tsx|jsx|ts|js)):(\d+)/.exec(stack);
  if (!found) return null;
  const [, componentName = "", path = "", line] = found;
  const filePath = withForwardSlashes(path).replace(/^file:\/\/\/?/i, "");
  return { componentName, filePath, line: Number(line) || null, resolutionTier: 1 };
}

/**
 * Names lead and files follow, so the innermost component with a matching file wins. Part of a
 * file name is enough: "Cart" also finds "CartList.tsx".
 */
function fromComponentNames(names: readonly string[], files: readonly string[]): Source | null {
  for (const componentName of names) {
    const filePath = files.find((file) =>
      baseName(file).replace(sourceExtension, "").toLowerCase().includes(componentName.toLowerCase()),
    );
    if (filePath) return { componentName, filePath, line: null, resolutionTier: 2 };
  }
  return null;
}

function fromWords({ dataTestId = "", route, tagName }: PickedElementProbe, names: readonly string[], files: readonly string[]): Source {
  // The order of the files decides, not that of the words. Without words, as for the route "/", it
  // finds nothing and the next fallback gets its turn.
  const fileWith = (words: readonly string[]) =>
    files.find((file) => words.some((word) => file.toLowerCase().includes(word)));
  return {
    componentName: names[0] || dataTestId || tagName || "PageSection",
    filePath: fileWith(wordsOf(dataTestId, 3)) ?? fileWith(wordsOf(route, 2)) ?? files[0] ?? null,
    line: null,
    resolutionTier: 3,
  };
}

function wordsOf(text: string, shortest: number): string[] {
  return text.toLowerCase().split(/[^a-z\d]+/).filter((word) => word.length >= shortest);
}

function baseName(path: string): string {
  return path.slice(path.lastIndexOf("/") + 1);
}

function withForwardSlashes(path: string): string {
  return path.replaceAll("\\", "/");
}
