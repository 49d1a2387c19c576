/*
 * Serves the shop's pages from the pages folder and a small JSON interface for its clients. One
 * handler tries the fixed addresses first and takes whatever is left as the name of a page. The
 * clients are read from disk on each request, so an entry written by one is there for the next.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";

/** What was entered outlasts a restart. */
const store = new URL("./.records.json", import.meta.url);
const loadRecords = () => {
  try {
    return JSON.parse(readFileSync(store, "utf8"));
  } catch {
    // Before the first client is entered there is no file to read.
    return [];
  }
};
const readPage = (name) => readFileSync(new URL(`./pages/${name}.html`, import.meta.url), "utf8");
/**
 * A request without a body counts as {}, so a client without a name gets the 422 below and not a
 * parse error.
 */
const readBody = async (request) => JSON.parse((await request.toArray()).join("") || "{}");

const server = createServer(async (request, response) => {
  const { pathname } = new URL(request.url, "http://localhost");
  const send = (status, type, text) => response.writeHead(status, { "content-type": `${type}; charset=utf-8` }).end(text);
  const sendJson = (value) => send(200, "application/json", JSON.stringify(value));
  const clients = loadRecords();
  if (pathname === "/api/clients" && request.method === "POST") {
    const { name = "" } = await readBody(request);
    if (!name.trim()) return send(422, "application/json", '{"error":"A client needs a name."}');
    const client = { id: Date.now(), name };
    writeFileSync(store, JSON.stringify([...clients, client]));
    return sendJson(client);
  }
  if (pathname.startsWith("/api/clients/") && request.method === "DELETE") {
    // The slash makes the whole id count: /api/clients/12 removes 12 but not 2.
    writeFileSync(store, JSON.stringify(clients.filter(({ id }) => !pathname.endsWith(`/${id}`))));
    return sendJson({});
  }
  if (pathname === "/api/clients") return sendJson(clients);
  // Nobody has written yet what keeps them.
  if (pathname === "/api/quotes") return sendJson(request.method === "POST" ? { id: Date.now(), ...(await readBody(request)) } : []);
  if (pathname === "/accounting") return response.writeHead(302, { location: "/login" }).end();
  if (pathname === "/favicon.ico") return send(404, "text/plain", "");
  // The last step alone names the page: /admin/till reads pages/till.html. If there is no such
  // file, reading throws and the answer is 404.
  const name = pathname === "/" ? "home" : pathname.split("/").at(-1);
  try {
    const page = readPage(name);
    // A page with this mark is sent in full, but with status 500.
    send(page.includes("<!-- fails -->") ? 500 : 200, "text/html", page);
  } catch {
    send(404, "text/html", "<title>Page not found</title><h1>404: This page could not be found</h1>");
  }
});
server.listen(Number(process.env.PORT ?? 3000), "localhost", () => console.log(`Tea shop at http://localhost:${server.address().port}/`));
