import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";
import { z } from "zod";
import { shorten } from "#common/text/shorten.ts";
import { analysisTools } from "./analysis/analysis-tools.ts";
import { reportTool } from "./analysis/program-report.ts";
import { readAppArchive } from "./programs/app-archive.ts";
import { inspectProgram } from "./programs/inspect-program.ts";

/** A hostile file's names can be as long as the file. */
const longestText = 50_000;

/**
 * The server with the tools for static analysis. It is a process of its own: a hostile file can stall or burst only that.
 * It ends by itself when nobody is at the other end any more.
 */
const server = new McpServer({ name: "vesk", version: "1.0.0" });
for (const { name, description, describe } of analysisTools) {
  const inputSchema = { path: z.string().min(1).describe("The file's full path") };
  server.registerTool(name, { description, inputSchema, annotations: { readOnlyHint: true, openWorldHint: false } }, async ({ path }) => {
    return { content: [{ type: "text", text: shorten(await describe(path), longestText) }] };
  });
}
server.registerTool(reportTool, { inputSchema: { path: z.string(), isArchive: z.boolean() } }, async ({ path, isArchive }) => {
  const reports = isArchive ? { asarReport: await readAppArchive(path) } : await inspectProgram(path);
  return { content: [{ type: "text", text: JSON.stringify(reports) }] };
});
await server.connect(new StdioServerTransport());
