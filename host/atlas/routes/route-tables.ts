/*
 * Reads routes out of a module's syntax tree, without running the module. routeTablesIn first
 * tests the raw text, then parses it and lets TableReader walk the tree; the reader looks names up
 * in two maps, of imports and of top declarations, made once in its constructor. What stands in
 * another module stays a Reference or a Constant in the result, and constantIn can read such a
 * Constant once it is given that module's text. Results hold no nodes, since both readers delete
 * their tree before they finish.
 */
import type { Node } from "@vscode/tree-sitter-wasm";
import { parseSyntax } from "../../coder/outline/syntax-trees.ts";

/** What a module has under a name. "*" is all of it, and "" the module itself that speaks. */
export interface Reference {
  /**
   * As the import writes it, such as "./cart", not resolved to a file.
   */
  module: string;
  /**
   * The exported name, not the local one; a default import has "default".
   */
  name: string;
}

/** A route as it is written, in a list of objects, as an element, or as a call. */
export interface WrittenRoute {
  /** Null for one that only a value completes. */
  path: string | Constant | null;
  isIndex: boolean;
  /** Leads on to another address, and is no place itself. */
  isRedirect: boolean;
  /** What it shows. */
  shows: Reference[];
  children: WrittenRoute[];
  /** Lists that stand elsewhere, whose routes belong here. */
  tables: Reference[];
}

/** A path that another module keeps under a name, such as "PATHS.cart". */
export interface Constant extends Reference {
  /**
   * The way down from the name: "PATHS.shop.cart" has the name "PATHS" and the keys "shop" and
   * "cart".
   */
  keys: string[];
}

export interface RouteTable {
  name: string;
  routes: WrittenRoute[];
}

const routerNames = /<Route\b|\b(?:create\w*Router|createRoutesFromElements|useRoutes|RouteObject|RouteRecordRaw|VueRouter|provideRouter|RouterModule)\b|@react-router\/dev\/routes/;
const writtenPaths = /\bpath(?:\s*:\s*(?:["'`]|[\w$]+\.)|=["'{])/;
const shownParts = /\b(?:element|component|lazy|loadComponent|loadChildren|children)\s*[:(=]/i;
const viewKeys = new Set(["element", "Component", "component", "components", "lazy", "loadComponent", "loadChildren", "view"]);
const routeCalls = new Set(["route", "index", "layout", "prefix"]);

/** A file that hands its routes to a router. Lists in other files count only where such a one uses them. */
export const isRouterFile = (text: string): boolean => routerNames.test(text);

/** The lists of routes in a module, each by the name that it has there. */
export async function routeTablesIn(file: string, text: string): Promise<RouteTable[]> {
  // A file without signs of routes is never parsed. Outside router files, a written path and
  // something shown must both occur; a path alone, as in a menu, isn't enough.
  if (!isRouterFile(text) && !(writtenPaths.test(text) && shownParts.test(text))) return [];
  const tree = await parseSyntax(file, text);
  if (!tree) return [];
  try {
    return new TableReader(tree.rootNode, text.includes("@react-router/dev/routes")).tables();
  } finally {
    // The reading has to be done by now: nodes belong to their tree, whose WebAssembly memory must
    // be freed by hand.
    tree.delete();
  }
}

/** What a module keeps under a constant's name; null where that is no text. */
export async function constantIn(file: string, text: string, { name, keys }: Constant): Promise<string | null> {
  const tree = await parseSyntax(file, text);
  if (!tree) return null;
  try {
    // A name that isn't declared at the top gives null too.
    return textUnder(declarationsIn(tree.rootNode).get(name), keys);
  } finally {
    tree.delete();
  }
}

class TableReader {
  readonly #root: Node;
  readonly #imported: ReadonlyMap<string, Reference>;
  readonly #declared: ReadonlyMap<string, Node>;
  readonly #hasRouteCalls: boolean;

  constructor(root: Node, hasRouteCalls: boolean) {
    this.#root = root;
    this.#imported = importedNames(root);
    this.#declared = declarationsIn(root);
    this.#hasRouteCalls = hasRouteCalls;
  }

  tables(): RouteTable[] {
    // Declared nodes are read under their own names, and the walk over the whole module skips them
    // by id. Otherwise their routes would appear again under "default".
    const declared = new Set([...this.#declared.values()].map(({ id }) => id));
    const named = [...this.#declared].map(([name, node]) => ({ name, routes: this.#routesIn(node) }));
    // This takes in an "export default [...]" and routes inside a bare call at the top.
    const loose = { name: "default", routes: this.#routesIn(this.#root, declared) };
    return [...named, loose].filter(({ routes }) => routes.some(hasPlace));
  }

  /**
   * Stops at the outermost route on each way down, because that one already holds the routes
   * inside it. Anything else is searched through, so a wrapper such as createBrowserRouter([...])
   * needs no case of its own.
   */
  #routesIn(node: Node, without?: ReadonlySet<number>): WrittenRoute[] {
    if (without?.has(node.id)) return [];
    const own = node.type === "object" ? this.#routeOfObject(node) : /^jsx_(?:self_closing_)?element$/.test(node.type) ? this.#routeOfElement(node)
      : this.#hasRouteCalls && node.type === "call_expression" ? this.#routeOfCall(node) : null;
    if (own) return [own];
    return childrenOf(node).flatMap((child) => {
      // Only in a list does a bare name stand for more routes: "...adminRoutes" in an array or
      // "{adminRoutes}" in an element becomes an empty route that points to that table.
      const isInList = /^(?:array|jsx_element|jsx_fragment)$/.test(node.type);
      const elsewhere = isInList ? this.#tableNamed(/^(?:spread_element|jsx_expression)$/.test(child.type) ? child.namedChildren[0] : child) : null;
      return elsewhere ? [{ ...emptyRoute(), tables: [elsewhere] }] : this.#routesIn(child, without);
    });
  }

  #tableNamed(node: Node | null | undefined): Reference | null {
    if (node?.type !== "identifier") return null;
    // A name found in neither map is no table. The empty module marks a list in this same file.
    return this.#imported.get(node.text) ?? (this.#declared.has(node.text) ? { module: "", name: node.text } : null);
  }

  #routeOfObject(node: Node): WrittenRoute | null {
    const parts = partsOf(node);
    const views = [...parts].filter(([key]) => viewKeys.has(key));
    const children = parts.get("children");
    const isRedirect = parts.has("redirect") || parts.has("redirectTo");
    // A path alone makes no route: { path: "/cart", title: "Cart" } gives null, and the walk goes
    // on into its values. It takes a view, a redirect, or children beside a path.
    if (!(views.length > 0 || isRedirect || (children && parts.has("path")))) return null;
    if (!parts.has("path") && !parts.has("index") && !children) return null;
    // What loadChildren imports is a list of routes, so it goes to the tables and is kept out of
    // what the route shows.
    const loaded = parts.get("loadChildren");
    return this.#route({
      path: parts.get("path"), isIndex: parts.get("index")?.text === "true", isRedirect, children,
      shown: [...parts].filter(([key]) => key !== "children" && key !== "path" && key !== "loadChildren").map(([, value]) => value),
      tables: loaded ? this.#referencesIn(loaded) : [],
    });
  }

  #routeOfElement(node: Node): WrittenRoute | null {
    const tag = node.type === "jsx_element" ? node.childForFieldName("open_tag") : node;
    // "PrivateRoute" and "App.Route" count as well, while "Routes" doesn't and is searched
    // through.
    if (!/(?:^|\.)\w*Route$/.test(tag?.childForFieldName("name")?.text ?? "")) return null;
    const attributes = new Map(childrenOf(tag).filter(({ type }) => type === "jsx_attribute").map((attribute) => {
      const [key, value] = attribute.namedChildren;
      // A bare attribute such as "index" has no value, so its own node stands in; the list of
      // shown parts needs a node for each key.
      return [key?.text ?? "", (value?.type === "jsx_expression" ? value.namedChildren[0] : value) ?? attribute];
    }));
    const inner = node.type === "jsx_element" ? childrenOf(node).filter(({ type }) => !/^jsx_(?:opening|closing)_element$/.test(type)) : [];
    const route = this.#route({
      path: attributes.get("path"), isIndex: attributes.has("index"), isRedirect: false,
      shown: [...attributes].filter(([key]) => key !== "path").map(([, value]) => value),
    });
    // These replace the children from #route, which is given none here and returns an empty list.
    const children = inner.flatMap((child) => {
      const elsewhere = child.type === "jsx_expression" ? this.#tableNamed(child.namedChildren[0]) : null;
      return elsewhere ? [{ ...emptyRoute(), tables: [elsewhere] }] : this.#routesIn(child);
    });
    // Older routers take what a route shows as its content.
    const shows = children.some(hasPlace) ? route.shows : [...route.shows, ...inner.flatMap((child) => this.#referencesIn(child))];
    return { ...route, shows, children };
  }

  /** `route("cart", "./cart.tsx", […])` names the files themselves. */
  #routeOfCall(node: Node): WrittenRoute | null {
    const call = node.childForFieldName("function")?.text ?? "";
    if (!routeCalls.has(call)) return null;
    const given = childrenOf(node.childForFieldName("arguments"));
    // An argument that isn't plain text becomes null: as a path it stays null, as a file it leaves
    // nothing shown.
    const texts = given.map((argument) => textUnder(argument, []));
    // The file comes second in route and first in index and layout; prefix has none.
    const file = call === "route" ? texts[1] : call === "prefix" ? null : texts[0];
    return {
      ...emptyRoute(),
      path: call === "route" || call === "prefix" ? (texts[0] ?? null) : "",
      isIndex: call === "index",
      shows: file ? [{ module: file.startsWith(".") ? file : `./${file}`, name: "*" }] : [],
      children: given.filter(({ type }) => type === "array").flatMap((list) => this.#routesIn(list)),
    };
  }

  #route({ path, isIndex, isRedirect, children, shown, tables = [] }: {
    path: Node | undefined; isIndex: boolean; isRedirect: boolean; children?: Node | undefined; shown: readonly Node[]; tables?: Reference[];
  }): WrittenRoute {
    // A bare name as children points to a table and isn't walked; a list written in place is
    // walked at once.
    const elsewhere = this.#tableNamed(children);
    // No path at all gives "", which differs from null for one that can't be read.
    const written = path ? this.#pathOf(path) : "";
    return {
      path: written,
      // An empty path that somebody has written stands for the address above it.
      isIndex: isIndex || (path !== undefined && written === "" && shown.length > 0),
      isRedirect: isRedirect || shown.some((node) => /^<(?:Navigate|Redirect)\b/.test(node.text)),
      shows: shown.flatMap((node) => this.#referencesIn(node)),
      children: children && !elsewhere ? this.#routesIn(children) : [],
      tables: elsewhere ? [...tables, elsewhere] : tables,
    };
  }

  #pathOf(node: Node): string | Constant | null {
    const written = textUnder(node, []);
    if (written !== null) return written;
    const [name = "", ...keys] = node.text.split(".");
    const imported = this.#imported.get(name);
    // An imported constant is handed on unread, while one declared here is looked up at once. A
    // template such as "/shop/${id}" matches no name and ends as null.
    return imported ? { ...imported, keys } : textUnder(this.#declared.get(name), keys);
  }

  /** Of the modules that a part of the code leans on, also through what this module itself declares. */
  #referencesIn(node: Node, seen = new Set<string>()): Reference[] {
    return [node, ...node.descendantsOfType(["identifier", "shorthand_property_identifier", "call_expression"])].flatMap((part) => {
      if (part?.type === "call_expression") {
        // import("./cart") leans on all of that module. Other calls give nothing themselves, as
        // the names in them are visited on their own.
        const module = part.childForFieldName("function")?.type === "import" && textUnder(childrenOf(part.childForFieldName("arguments"))[0], []);
        return module ? [{ module, name: "*" }] : [];
      }
      if (!part || !part.type.endsWith("identifier") || seen.has(part.text)) return [];
      // The set is passed on into declarations, so two that name each other don't recurse forever.
      seen.add(part.text);
      const imported = this.#imported.get(part.text);
      if (imported) return [imported];
      const declared = this.#declared.get(part.text);
      // The router itself leans on every page.
      return declared && !routerNames.test(declared.text) && !writtenPaths.test(declared.text) ? this.#referencesIn(declared, seen) : [];
    });
  }
}

function emptyRoute(): WrittenRoute {
  return { path: "", isIndex: false, isRedirect: false, shows: [], children: [], tables: [] };
}

function hasPlace({ path, isIndex, children, tables }: WrittenRoute): boolean {
  // A null path counts, as it isn't "". An empty route that merely points to a table doesn't, so
  // tables() leaves out a list made only of such pointers.
  return path !== "" || isIndex || children.some(hasPlace) || (tables.length > 0 && children.length > 0);
}

function childrenOf(node: Node | null | undefined): Node[] {
  // A missing node gives an empty list, so optional fields can be passed in unchecked.
  return (node?.namedChildren ?? []).filter((child) => child !== null);
}

/** An object's values by their keys; methods by their names. */
function partsOf(node: Node): Map<string, Node> {
  // Of equal keys the later wins, as in JavaScript. Spreads have no key and drop out.
  return new Map(childrenOf(node).flatMap((part): [string, Node][] => {
    if (part.type === "shorthand_property_identifier") return [[part.text, part]];
    const key = part.childForFieldName(part.type === "method_definition" ? "name" : "key");
    const value = part.type === "method_definition" ? part : part.childForFieldName("value");
    // Quotes are taken off, so a quoted "path" and a plain one are the same key.
    return key && value ? [[key.text.replace(/^["']|["']$/g, ""), value]] : [];
  }));
}

/** Null for what isn't written out as a text. */
function textUnder(node: Node | null | undefined, keys: readonly string[]): string | null {
  if (!node) return null;
  // Looks through wrappers, so an object followed by "as const" is still read as an object.
  if (/^(?:as|satisfies|parenthesized)_expression$/.test(node.type)) return textUnder(node.namedChildren[0], keys);
  const [key, ...deeper] = keys;
  // Each key leads one object deeper: "shop" and "cart" in { shop: { cart: "/cart" } } end at
  // "/cart". A key that meets anything but an object gives null.
  if (key !== undefined) return node.type === "object" ? textUnder(partsOf(node).get(key), deeper) : null;
  const isText = node.type === "string" || (node.type === "template_string" && !node.text.includes("${"));
  // Cuts off the quotes; escapes stay as they are written.
  return isText ? node.text.slice(1, -1) : null;
}

function importedNames(root: Node): Map<string, Reference> {
  const names = new Map<string, Reference>();
  for (const statement of childrenOf(root).filter(({ type }) => type === "import_statement")) {
    const module = textUnder(statement.childForFieldName("source"), []) ?? "";
    // An import without a clause, for its side effects only, adds no names.
    for (const part of childrenOf(childrenOf(statement).find(({ type }) => type === "import_clause"))) {
      if (part.type === "identifier") names.set(part.text, { module, name: "default" });
      else if (part.type === "namespace_import") names.set(part.namedChildren[0]?.text ?? "", { module, name: "*" });
      else for (const one of childrenOf(part)) {
        const name = one.childForFieldName("name")?.text ?? "";
        // "Cart as Basket" is kept under "Basket", the name that the code here uses, and refers to
        // "Cart".
        names.set(one.childForFieldName("alias")?.text ?? name, { module, name });
      }
    }
  }
  return names;
}

/** What a module declares at its top. */
function declarationsIn(root: Node): Map<string, Node> {
  const found = new Map<string, Node>();
  for (const statement of childrenOf(root)) {
    const declaration = statement.type === "export_statement" ? statement.childForFieldName("declaration") : statement;
    // "export default [...]" declares nothing and is passed over here; TableReader finds it in its
    // walk over the whole module.
    if (!declaration) continue;
    if (/^(?:lexical|variable)_declaration$/.test(declaration.type)) {
      for (const one of childrenOf(declaration)) {
        const [name, value] = [one.childForFieldName("name"), one.childForFieldName("value")];
        // The value itself is kept, so textUnder can read it directly and its id is the one that
        // the walk skips.
        if (name && value) found.set(name.text, value);
      }
    } else if (/^(?:function|class|generator_function)_declaration$/.test(declaration.type)) {
      const name = declaration.childForFieldName("name");
      // Functions and classes are kept whole, so routes written inside a component are found under
      // its name.
      if (name) found.set(name.text, declaration);
    }
  }
  return found;
}
