/*
 * Looks for places where a text breaks its language's grammar, without judging types. JSON goes
 * through `JSON.parse`, which reports one error at most; other languages go through a syntax tree,
 * from which `collect` gathers the broken nodes.
 */
import type { Node } from "@vscode/tree-sitter-wasm";
import { reasonOf } from "#common/text/reason-of.ts";
import { parseSyntax } from "../outline/syntax-trees.ts";
import type { CodeError } from "./code-error.ts";

const mostErrors = 20;

/** For languages without a compiler here: whether the text can be read at all. Null for a language that nobody knows. */
export async function findSyntaxErrors(filePath: string, text: string): Promise<CodeError[] | null> {
  if (/\.json$/i.test(filePath)) return jsonErrors(filePath, text);
  const tree = await parseSyntax(filePath, text);
  if (!tree) return null;
  try {
    const broken: Node[] = [];
    collect(tree.rootNode, broken);
    return broken.map((node) => ({
      filePath,
      line: node.startPosition.row + 1,
      message: node.isMissing ? `Syntax error: "${node.type}" is missing` : `Syntax error at "${node.text.slice(0, 60).split("\n", 1)[0]}"`,
    }));
  } finally {
    // The tree's memory lies outside the garbage collector's reach, and the messages have to be
    // built from its nodes before it is freed.
    tree.delete();
  }
}

function collect(node: Node, broken: Node[]): void {
  if (!node.hasError || broken.length >= mostErrors) return;
  // What lies inside a broken node is not visited, so one fault isn't reported again for its
  // parts.
  if (node.isError || node.isMissing) return void broken.push(node);
  for (const child of node.children) if (child) collect(child, broken);
}

function jsonErrors(filePath: string, text: string): CodeError[] {
  // Settings of many tools may hold comments.
  if (/(?:^|\/)(?:tsconfig[^/]*|jsconfig|settings|launch|\.?eslintrc)\.json$/i.test(filePath)) return [];
  try {
    JSON.parse(text);
    return [];
  } catch (error) {
    const at = /position (\d+)/.exec(reasonOf(error))?.[1];
    return [{ filePath, line: text.slice(0, Number(at ?? 0)).split("\n").length, message: reasonOf(error) }];
  }
}
