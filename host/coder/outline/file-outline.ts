/*
 * Turns the syntax tree of a file into a flat list of its declarations, each parent before what
 * stands in it. parseSyntax builds the tree, collect walks down it, and kindOf decides from a
 * node's type what gets listed.
 */
import type { Node } from "@vscode/tree-sitter-wasm";
import type { OutlineSymbol } from "#common/operations/code-edit-operations.ts";
import { parseSyntax } from "./syntax-trees.ts";

const declaration = /(?:^|_)(function|method|class|interface|struct|enum|trait|impl|module|namespace|record|type_alias|constructor)(?:_signature)?_(?:declaration|definition|item|specifier)$/;
/**
 * Looked up before the pattern, so type_alias_declaration becomes "type" and not the "type_alias"
 * that the pattern would cut out.
 */
const ownNames: Readonly<Record<string, string>> = { class: "class", module: "module", method: "method", type_alias_declaration: "type", type_item: "type" };
const functionValue = /^(?:arrow_function|function|function_expression|class|lambda)$/;
const deepest = 4;
const mostSymbols = 400;

/** The classes, functions and types of a file, in their order. */
export async function outlineOf(filePath: string, text: string): Promise<OutlineSymbol[]> {
  const tree = await parseSyntax(filePath, text);
  if (!tree) return [];
  try {
    const symbols: OutlineSymbol[] = [];
    collect(tree.rootNode, 0, symbols);
    return symbols;
  } finally {
    // It lies in WebAssembly memory, which no garbage collector frees. The symbols hold only
    // strings and numbers, so they outlive it.
    tree.delete();
  }
}

function collect(node: Node, depth: number, symbols: OutlineSymbol[]): void {
  for (const child of node.namedChildren) {
    if (!child || symbols.length >= mostSymbols) return;
    const kind = kindOf(child);
    const name = child.childForFieldName("name") ?? child.childForFieldName("type");
    if (kind && name) {
      symbols.push({ kind, name: name.text.slice(0, 120), startLine: child.startPosition.row + 1, endLine: child.endPosition.row + 1 });
    }
    // Wrappers such as a class body cost no depth, only symbols do. Functions aren't entered, so
    // what they declare inside stays out.
    if (depth < deepest && !/function|method|constructor/.test(kind)) collect(child, depth + (kind ? 1 : 0), symbols);
  }
}

/** "" for what is no symbol. */
function kindOf(node: Node): string {
  if (node.type === "variable_declarator") return functionValue.test(node.childForFieldName("value")?.type ?? "") ? "function" : "";
  return ownNames[node.type] ?? declaration.exec(node.type)?.[1] ?? "";
}
