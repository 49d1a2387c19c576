/** A change to some lines that waits for the owner. */
export interface InlineEditProposal {
  startLine: number;
  endLine: number;
  originalText: string;
  proposedText: string;
  instruction: string;
}

interface InlineEditRequest {
  selectedText: string;
  instruction: string;
  filePath: string;
}

/** A simple change by fixed rules, without any model. */
export function proposeInlineEdit({ selectedText, instruction: asked, filePath }: InlineEditRequest): string {
  // Whole lines are mostly selected with the last one's end, which what follows needs.
  const [, selected = "", end = ""] = /^([^]*?)(\r?\n)?$/.exec(selectedText) ?? [];
  const instruction = asked.trim();
  const isSelected = selected.trim() !== "";
  const asks = (pattern: RegExp) => pattern.test(instruction);
  const adds = asks(/\b(?:add|insert|wrap|make|put|write)\b/i);
  const removes = asks(/^(?:(?:please|now|just|can you)\s+)*(?:remove|delete|drop|strip|stop|no longer)\b/i);
  // "Remove this comment" wants none added.
  const mayAdd = adds || !removes;
  const indentation = /^[ \t]*/.exec(selected)?.[0] ?? "";
  const indented = (...lines: string[]) => lines.map((line) => indentation + line).join("\n");
  // The rules are tried from here downwards and the first that fits answers, so their order
  // decides when an instruction names several things.
  if (asks(/\btry[\s/-]*(?:and\s+)?catch|error[\s-]+handling|\b(?:handle|catch)\s+(?:\w+\s+)?(?:errors?|exceptions?)\b/i) && isSelected && mayAdd) {
    const body = selected.split("\n").map((line) => `  ${line}`).join("\n");
    return `${indented("try {")}\n${body}\n${indented("} catch (error) {", '  console.error("[Quendrel]", error);', "}")}${end}`;
  }
  if (asks(/\b(?:jsdoc|comment|doc|document)\b/i) && isSelected && mayAdd) {
    return `${indented("/**", ` * ${instruction.replaceAll("*/", "* /")}`, " */")}\n${selected}${end}`;
  }
  const isAboutLogs = asks(/console\.log|\b(?:remove|delete|drop|strip)\s+(?:(?:all|the|these|my|debug|console)\s+)*log(?:s|ging)?\b/i);
  // Takes the text with its last line end, so "a();\nconsole.log(1);\n" becomes "a();\n". An
  // instruction to add a log call takes nothing out.
  if (isAboutLogs && isSelected && (removes || !adds)) return withoutLogs(selectedText);
  if (asks(/export/i) && isSelected && mayAdd && !/^\s*export\b/.test(selected)) return `export ${selected.trimStart()}${end}`;
  if (asks(/async/i) && mayAdd && /\bfunction\b/.test(selected) && !/\basync\s+function\b/.test(selected)) {
    return selected.replace(/\bfunction\b/, "async function") + end;
  }
  // Needs no selected text, and ends with a line break so that code after it doesn't become part
  // of the comment.
  if (asks(/todo|fixme/i) && mayAdd) return `${selected}\n${indented(`// TODO(Quendrel): ${instruction}`)}\n`;
  // `CodeEditorPanel` knows this fallback by its first characters and explains it to the user.
  return `// ✨ Quendrel Inline Proposal (${filePath || "buffer"}): ${instruction}\n${isSelected ? selected + end : ""}`;
}

/** A call over several lines goes as a whole. */
function withoutLogs(text: string): string {
  // Round brackets still open in the log call being dropped; at 0 or below, no call is open.
  let open = 0;
  return text.split("\n").filter((line) => {
    if (open <= 0 && !/^\s*console\.log\s*\(/.test(line)) return true;
    // Strings go first, so that brackets in them aren't counted. The lines `console.log(`,
    // `"a)",`, `b(),` and `);` leave 1, 1, 1 and 0 open, so the line after them is looked at
    // afresh.
    const code = line.replace(/(["'`])(?:\\.|(?!\1).)*\1/g, "");
    open = Math.max(0, open) + code.split("(").length - code.split(")").length;
    return false;
  }).join("\n");
}
