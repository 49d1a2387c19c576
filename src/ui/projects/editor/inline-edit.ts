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
export function proposeInlineEdit({ selectedText: selected, instruction: asked, filePath }: InlineEditRequest): string {
  const instruction = asked.trim();
  const isSelected = selected.trim() !== "";
  const asks = (pattern: RegExp) => pattern.test(instruction);
  if (asks(/try\s*\/?\s*catch|error\s+handling/i) && isSelected) {
    const indented = selected.split("\n").map((line) => `  ${line}`).join("\n");
    return `try {\n${indented}\n} catch (error) {\n  console.error("[Quendrel]", error);\n}`;
  }
  if (asks(/\b(?:jsdoc|comment|doc|document)\b/i) && isSelected) return `/**\n * ${instruction.replaceAll("*/", "* /")}\n */\n${selected}`;
  if (asks(/console\.log|remove\s+logs?\b/i) && isSelected) {
    return selected.split("\n").filter((line) => !/^\s*console\.log\s*\(/.test(line)).join("\n");
  }
  if (asks(/export/i) && isSelected && !/^\s*export\b/.test(selected)) return `export ${selected.trimStart()}`;
  if (asks(/async/i) && /\bfunction\b/.test(selected) && !/\basync\s+function\b/.test(selected)) {
    return selected.replace(/\bfunction\b/, "async function");
  }
  if (asks(/todo|fixme/i)) return `${selected}${selected.endsWith("\n") ? "" : "\n"}// TODO(Quendrel): ${instruction}\n`;
  return `// ✨ Quendrel Inline Proposal (${filePath || "buffer"}): ${instruction}\n${isSelected ? selected : ""}`;
}
