/*
 * Puts one Monaco editor inside a React component, with a row below it for quick changes to script
 * files. The first effect builds model and view for a file path and leaves the view in a ref; the
 * effects after it bring in new text, error marks and a wanted cursor line through that ref, so
 * they have to stay below it. Typing goes out through `change`, which notes the text as known
 * before it reports it, so the same text coming back as `value` is not written again. A quick
 * change waits in state until it is taken over as an ordinary edit, which then travels the same
 * way as typing.
 */
import { editor, KeyCode, KeyMod, MarkerSeverity, type Selection } from "monaco-editor/editor";
import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent } from "react";
import type { StagedDiagnostic } from "#common/operations/studio-operations.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { setUpCodeEditorEnvironment } from "./editor-environment.ts";
import { languageForFilePath } from "./editor-language.ts";
import { proposeInlineEdit, type InlineEditProposal } from "./inline-edit.ts";
import { toggleEditorTabStops } from "./tab-stops.ts";

/**
 * Shared on purpose: a new empty array as the default would differ on every render and set the
 * error marks again each time.
 */
const noErrors: readonly StagedDiagnostic[] = [];

interface CodeEditorPanelProps {
  filePath: string;
  /**
   * May change from outside while the editor is open; the second effect then brings the new text
   * in.
   */
  value: string;
  errors?: readonly StagedDiagnostic[] | undefined;
  /** Where the owner wants to type; null once he can. */
  wantedLine: number | null;
  /**
   * Called once the cursor stands in `wantedLine`.
   */
  onPlaced: () => void;
  onChange: (value: string) => void;
  onSave: () => void;
}

/** One file in colours. With the tab key, the owner gets past it in one step; Enter goes in, Escape out. */
export function CodeEditorPanel({ filePath, value, errors = noErrors, wantedLine, onPlaced, onChange, onSave }: CodeEditorPanelProps) {
  // Both the element that Monaco draws into and the one stop for the tab key, so Escape can hand
  // the focus back to it.
  const frame = useRef<HTMLDivElement>(null);
  const code = useRef<editor.IStandaloneCodeEditor>(null);
  const [proposed, setProposed] = useState<{ proposal: InlineEditProposal; selection: Selection } | null>(null);
  /** As the panel's owner knows it: the editor gives a text's line ends all the same form. */
  const known = useRef(value);
  // True just while `replaceText` runs. Monaco reports content changes before the edit call
  // returns, so a plain flag is enough to tell such a change from typing.
  const isFromElsewhere = useRef(false);
  // The listeners below are registered once per file, yet must call the handlers of the latest
  // render; the effect events give them that. An open proposal is dropped because its range may no
  // longer cover the same text.
  const change = useEffectEvent((model: editor.ITextModel) => {
    // The second argument keeps a byte order mark that the file began with, so it isn't lost on
    // the way out.
    known.current = model.getValue(undefined, true);
    setProposed(null);
    onChange(known.current);
  });
  const save = useEffectEvent(() => onSave());
  const tellPlaced = useEffectEvent(() => onPlaced());

  useEffect(() => {
    if (!frame.current) return undefined;
    setUpCodeEditorEnvironment();
    const model = editor.createModel(value, languageForFilePath(filePath));
    const view = editor.create(frame.current, {
      model,
      theme: "quendrel-obsidian", automaticLayout: true, fontFamily: "JetBrains Mono Variable, monospace", fontSize: 13,
      minimap: { enabled: false }, scrollBeyondLastLine: false, fixedOverflowWidgets: true, wordWrap: "on", occurrencesHighlight: "off",
    });
    code.current = view;
    // Monaco's inner controls would otherwise be stops of their own after the frame. They get
    // their places back while the text has the focus.
    toggleEditorTabStops(view, false);
    view.onDidFocusEditorText(() => toggleEditorTabStops(view, true));
    view.onDidBlurEditorText(() => toggleEditorTabStops(view, false));
    // Text that came from the parent must not be reported to it again as if it had been typed.
    view.onDidChangeModelContent(() => isFromElsewhere.current || change(model));
    view.addCommand(KeyMod.CtrlCmd | KeyCode.KeyS, () => save());
    // Escape leaves the text only when nothing in the editor needs it: an open search, suggestion
    // list or ghost text is closed by that key first.
    view.addCommand(KeyCode.Escape, () => frame.current?.focus(), "!findWidgetVisible && !suggestWidgetVisible && !inlineSuggestionVisible");
    // The view doesn't own a model that was passed to it, so both have to be disposed.
    return () => {
      view.dispose();
      model.dispose();
    };
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- its later text is taken over below, with the cursor where it was
  }, [filePath]);

  useEffect(() => {
    const view = code.current;
    // After typing, `known` already equals the value that comes back, and the effect ends here.
    // Without this, every key press would replace the whole text.
    if (!view || known.current === value) return;
    known.current = value;
    // Replacing the full range would move the cursor and the scroll position, so both are kept
    // here and put back afterwards.
    const place = view.saveViewState();
    isFromElsewhere.current = true;
    replaceText(view.getModel(), value);
    isFromElsewhere.current = false;
    view.restoreViewState(place);
    // Its lines may stand elsewhere now.
    setProposed(null);
  }, [value]);

  useEffect(() => {
    const model = code.current?.getModel();
    // An error carries a line but no columns, so the mark begins at column 1 and ends far to the
    // right.
    const markers = errors.map(({ line, message }) => ({ message, severity: MarkerSeverity.Error, startLineNumber: line, endLineNumber: line, startColumn: 1, endColumn: 1000 }));
    // Replaces all marks set earlier under "types", so an empty list clears them.
    if (model) editor.setModelMarkers(model, "types", markers);
  }, [errors]);

  useEffect(() => {
    // Null asks for nothing. The parent has to go back to null after `onPlaced`, or the same line
    // wanted twice would not run this effect again.
    if (wantedLine === null) return;
    code.current?.revealLineInCenter(wantedLine);
    code.current?.setPosition({ lineNumber: wantedLine, column: 1 });
    code.current?.focus();
    tellPlaced();
  }, [wantedLine]);

  // What is proposed is JavaScript, and would break any other file.
  const writesScript = languageForFilePath(filePath).endsWith("script");
  const asOneStop = {
    role: "group",
    tabIndex: 0,
    onKeyDown: (event: KeyboardEvent) => {
      // Keys pressed inside the editor bubble up to the frame as well. Without the check on the
      // target, Enter in the text would be swallowed here instead of starting a new line.
      if (event.key !== "Enter" || event.target !== event.currentTarget) return;
      // The focus moves during this key press, and Enter would otherwise also reach the text as a
      // line break.
      event.preventDefault();
      code.current?.focus();
    },
  };

  // Works out a proposal and shows it; the file stays as it is until "Take over" runs the edit,
  // whose change event then clears the proposal.
  function propose(instruction: string) {
    const view = code.current;
    const model = view?.getModel();
    const selection = view?.getSelection();
    if (!model || !selection || !instruction.trim()) return;
    const { startLineNumber: startLine, endLineNumber: endLine } = selection;
    const range = selection.isEmpty() ? selection.setStartPosition(startLine, 1).setEndPosition(endLine, model.getLineMaxColumn(endLine)) : selection;
    const originalText = model.getValueInRange(range);
    const proposedText = proposeInlineEdit({ selectedText: originalText, instruction, filePath });
    setProposed({ selection: range, proposal: { startLine, endLine, originalText, instruction, proposedText } });
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div {...asOneStop} ref={frame} aria-label={`${filePath}: press Enter to edit, Escape to leave`} className="min-h-0 flex-1 -outline-offset-2" />
      {proposed ? (
        <div className="flex flex-col gap-2 border-t border-line p-2">
          <pre className="max-h-40 overflow-auto rounded-control bg-window p-2 font-mono text-label">{proposed.proposal.proposedText}</pre>
          {proposed.proposal.proposedText.startsWith("// ✨") && <p className="text-soft">This only leaves a note in the file. To have it done, ask for it in the chat.</p>}
          <div className="flex justify-end gap-2">
            <Button onClick={() => setProposed(null)}>Discard</Button>
            <Button kind="primary" onClick={() => code.current?.executeEdits("proposal", [{ range: proposed.selection, text: proposed.proposal.proposedText }])}>Take over</Button>
          </div>
        </div>
      ) : (
        writesScript && <QuickEdit onSubmit={propose} />
      )}
    </div>
  );
}

/** In steps that the owner can undo: his choice between two changes comes this way too. */
function replaceText(model: editor.ITextModel | null, text: string): void {
  // Closes the undo step before and, below, after the replacement, so that it doesn't merge with
  // typing around it.
  model?.pushStackElement();
  // Inserted text takes on the model's line ends, so these are set first. "a\nb" makes them LF and
  // "a\r\nb" CRLF; a mixture such as "a\r\nb\nc" leaves them as they are.
  if (!text.includes("\r\n")) model?.pushEOL(editor.EndOfLineSequence.LF);
  else if (!/(?<!\r)\n/.test(text)) model?.pushEOL(editor.EndOfLineSequence.CRLF);
  model?.pushEditOperations(null, [{ range: model.getFullModelRange(), text: text.replace(/^\uFEFF/, "") }], () => null);
  model?.pushStackElement();
}

/**
 * Not on screen while a proposal is shown, so one has to be discarded or taken over before the
 * next can be asked for.
 */
function QuickEdit({ onSubmit }: { onSubmit: (instruction: string) => void }) {
  const [instruction, setInstruction] = useState("");
  return (
    <Form
      onSubmit={() => {
        onSubmit(instruction);
        setInstruction("");
      }}
      className="flex gap-2 border-t border-line p-2"
    >
      <TextInput aria-label="Quick change" placeholder="Selected lines: add error handling, export, remove logs…" value={instruction} onChange={setInstruction} className="flex-1" />
      <Button type="submit" disabled={!instruction.trim()}>Propose</Button>
    </Form>
  );
}
