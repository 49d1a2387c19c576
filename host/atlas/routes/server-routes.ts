/** Where a server's own code names a page. */
const namedRoutes: readonly { in: RegExp; route: RegExp }[] = [
  { in: /\b(?:express|fastify|hono|koa|polka|Flask|FastAPI|sinatra)\b/i, route: /(?:\.(?:get|route|all)|^\s*get)\s*\(?\s*["'`](\/[^"'`]*)["'`]/gm },
  { in: /\bcreateServer\b|\bBun\.serve\b|\bfetch\(request/, route: /\b(?:pathname|url|path)\s*===?\s*["'`](\/[^"'`]*)["'`]|\bcase\s+["'`](\/[^"'`]*)["'`]/g },
];

export function serverRoutesIn(text: string): string[] {
  // The second pattern captures in one of two groups, so whichever is set counts.
  const found = namedRoutes.filter((kind) => kind.in.test(text)).flatMap(({ route }) => Array.from(text.matchAll(route), ([, one, other]) => one ?? other ?? ""));
  return [...new Set(found)].filter((route) => /^\/[\w./:~-]*$/.test(route) && !/^\/(?:api(?:\/|$)|favicon\.)/i.test(route));
}
