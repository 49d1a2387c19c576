import { editor, KeyCode, KeyMod } from "monaco-editor/editor";
import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent } from "react";
import { Button } from "../../kit/controls/Button.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { setUpCodeEditorEnvironment } from "./editor-environment.ts";
import { languageForFilePath } from "./editor-language.ts";
import { proposeInlineEdit, type InlineEditProposal } from "./inline-edit.ts";
import { toggleEditorTabStops } from "./tab-stops.ts";

interface CodeEditorPanelProps {
  filePath: string;
  value: string;
  /** Where the owner wants to type; null once he can. */
  wantedLine: number | null;
  onPlaced: () => void;
  onChange: (value: string) => void;
  onSave: () => void;
}

/** One file in colours. With the tab key, the owner gets past it in one step; Enter goes in, Escape out. */
export function CodeEditorPanel({ filePath, value, wantedLine, onPlaced, onChange, onSave }: CodeEditorPanelProps) {
  const frame = useRef<HTMLDivElement>(null);
  const code = useRef<editor.IStandaloneCodeEditor>(null);
  const [proposal, setProposal] = useState<InlineEditProposal | null>(null);
  const change = useEffectEvent((text: string) => onChange(text));
  const save = useEffectEvent(() => onSave());
  const tellPlaced = useEffectEvent(() => onPlaced());

  useEffect(() => {
    if (!frame.current) return undefined;
    setUpCodeEditorEnvironment();
    const view = editor.create(frame.current, {
      theme: "quendrel-obsidian", automaticLayout: true, fontFamily: "JetBrains Mono Variable, monospace", fontSize: 13,
      minimap: { enabled: false }, scrollBeyondLastLine: false, fixedOverflowWidgets: true, wordWrap: "on",
    });
    code.current = view;
    toggleEditorTabStops(view, false);
    view.onDidFocusEditorText(() => toggleEditorTabStops(view, true));
    view.onDidBlurEditorText(() => toggleEditorTabStops(view, false));
    view.onDidChangeModelContent(() => change(view.getValue()));
    view.addCommand(KeyMod.CtrlCmd | KeyCode.KeyS, () => save());
    view.addCommand(KeyCode.Escape, () => frame.current?.focus(), "!findWidgetVisible && !suggestWidgetVisible && !inlineSuggestionVisible");
    return () => {
      view.getModel()?.dispose();
      view.dispose();
    };
  }, []);

  useEffect(() => {
    const before = code.current?.getModel();
    code.current?.setModel(editor.createModel(value, languageForFilePath(filePath)));
    before?.dispose();
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- its later text is taken over below, with the cursor where it was
  }, [filePath]);

  useEffect(() => {
    if (code.current && code.current.getValue() !== value) code.current.getModel()?.setValue(value);
  }, [value]);

  useEffect(() => {
    if (wantedLine === null) return;
    code.current?.revealLineInCenter(wantedLine);
    code.current?.setPosition({ lineNumber: wantedLine, column: 1 });
    code.current?.focus();
    tellPlaced();
  }, [wantedLine]);

  const asOneStop = {
    role: "group",
    tabIndex: 0,
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key !== "Enter" || event.target !== event.currentTarget) return;
      event.preventDefault();
      code.current?.focus();
    },
  };

  function propose(instruction: string) {
    const view = code.current;
    const model = view?.getModel();
    const selection = view?.getSelection();
    if (!model || !selection || !instruction.trim()) return;
    const [startLine, endLine] = [selection.startLineNumber, selection.endLineNumber];
    const originalText = selection.isEmpty() ? model.getLineContent(startLine) : model.getValueInRange(selection);
    setProposal({ startLine, endLine, originalText, instruction, proposedText: proposeInlineEdit({ selectedText: originalText, instruction, filePath }) });
  }

  function accept({ startLine, endLine, originalText, proposedText }: InlineEditProposal) {
    const model = code.current?.getModel();
    const place = model?.findNextMatch(originalText, { lineNumber: startLine, column: 1 }, false, true, null, false)?.range;
    const lines = model && { startLineNumber: startLine, startColumn: 1, endLineNumber: endLine, endColumn: model.getLineMaxColumn(endLine) };
    const range = place?.startLineNumber === startLine ? place : lines;
    if (range) code.current?.executeEdits("proposal", [{ range, text: proposedText }]);
    setProposal(null);
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div {...asOneStop} ref={frame} aria-label={`${filePath}: press Enter to edit, Escape to leave`} className="min-h-0 flex-1 -outline-offset-2" />
      {proposal ? (
        <div className="flex flex-col gap-2 border-t border-line p-2">
          <pre className="max-h-40 overflow-auto rounded-control bg-window p-2 font-mono text-label">{proposal.proposedText}</pre>
          <div className="flex justify-end gap-2">
            <Button onClick={() => setProposal(null)}>Discard</Button>
            <Button kind="primary" onClick={() => accept(proposal)}>Take over</Button>
          </div>
        </div>
      ) : (
        <QuickEdit onSubmit={propose} />
      )}
    </div>
  );
}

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
