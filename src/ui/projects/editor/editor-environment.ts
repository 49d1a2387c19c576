/*
 * Prepares what all Monaco editors of the page share: the worker, JSON colouring, the themes and
 * the inline completions. The imports register the editor's features and languages as a side
 * effect, and the one function does the rest on its first call. While somebody types, Monaco asks
 * the provider registered for the language, which passes the cursor's line to `completeLine` and
 * turns the answer into ghost text.
 */
import { editor, languages } from "monaco-editor/editor";
import "monaco-editor/features/register.all";
import "monaco-editor/languages/definitions/css/register";
import "monaco-editor/languages/definitions/html/register";
import "monaco-editor/languages/definitions/javascript/register";
import "monaco-editor/languages/definitions/markdown/register";
import "monaco-editor/languages/definitions/python/register";
import "monaco-editor/languages/definitions/rust/register";
import "monaco-editor/languages/definitions/shell/register";
import "monaco-editor/languages/definitions/sql/register";
import "monaco-editor/languages/definitions/typescript/register";
import "monaco-editor/languages/definitions/yaml/register";
import { jsonDefaults } from "monaco-editor/languages/features/json/register";
import { completeLine } from "./snippet-completion.ts";

/**
 * Languages that get a completion provider; the other ones are just coloured.
 */
const completed = ["typescript", "javascript", "python", "rust", "css", "html"];

/**
 * Laid over the built-in dark theme, which supplies whatever isn't named here. Colours with eight
 * digits carry their opacity in the last two.
 */
const theme: editor.IStandaloneThemeData = {
  base: "vs-dark",
  inherit: true,
  rules: [
    { token: "keyword", foreground: "FDE68A", fontStyle: "bold" },
    { token: "type", foreground: "7DD3FC" },
    { token: "type.identifier", foreground: "7DD3FC" },
    { token: "string", foreground: "34D399" },
    { token: "number", foreground: "FBBF24" },
    { token: "comment", foreground: "6B7280", fontStyle: "italic" },
  ],
  colors: {
    "editor.background": "#07070A",
    "editor.foreground": "#F4F4F6",
    "editorLineNumber.foreground": "#52525B",
    "editorLineNumber.activeForeground": "#FDE68A",
    "editor.lineHighlightBackground": "#111116",
    "editor.selectionBackground": "#FDE68A28",
    "editorCursor.foreground": "#FDE68A",
    "diffEditor.insertedTextBackground": "#10B98122",
    "diffEditor.removedTextBackground": "#F43F5E22",
    "editorGhostText.foreground": "#9CA3AF88",
  },
};

let isSetUp = false;

/** Once for the whole page, before the first editor. */
export function setUpCodeEditorEnvironment(): void {
  // Providers add up in Monaco, so a second run would offer the same completion twice.
  if (isSetUp) return;
  isSetUp = true;
  // Without a worker that answers, word suggestions would load for ever.
  globalThis.MonacoEnvironment ??= { getWorker: () => new Worker(new URL("./editor-worker.ts", import.meta.url), { type: "module" }) };
  // The colours alone: the rest would need a worker of its own.
  jsonDefaults.setModeConfiguration({ tokens: true });
  // Both names get the same colours; `CodeEditorPanel` asks for the second.
  for (const name of ["vyra-obsidian", "quendrel-obsidian"]) editor.defineTheme(name, theme);
  for (const language of completed) {
    languages.registerInlineCompletionsProvider(language, {
      provideInlineCompletions(document, { lineNumber, column }) {
        // Monaco counts columns from 1, while `completeLine` takes an index from 0.
        const { text, replacedLength = 0 } = completeLine(document.getLineContent(lineNumber), column - 1, language) ?? {};
        // Reaches over closing brackets that the completion brings along itself. In "
        // useEffect(() =>)" with the cursor before the last bracket, column 18 and a replaced
        // length of 1 give the range 18 to 19.
        const range = { startLineNumber: lineNumber, endLineNumber: lineNumber, startColumn: column, endColumn: column + replacedLength };
        return { items: text ? [{ insertText: text, range }] : [] };
      },
      // Monaco requires this method; the lists hold nothing that has to be freed.
      disposeInlineCompletions() {},
    });
  }
}
