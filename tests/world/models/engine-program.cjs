// Speaks as the engine for sparse models does. The first word of the weights says how it fares with them.
const { readFileSync } = require("node:fs");
/**
 * `engine-releases.ts` starts this program through a shell script and hands it all arguments that
 * are not one of that script's own questions.
 */
const { createServer } = require("node:http");

const args = process.argv.slice(2);
/**
 * Gives the word after a flag, so `--port 8080` yields "8080". The flag has to be there: for an
 * absent one `indexOf` gives -1, and the first argument comes back.
 */
const valueOf = (name) => args[args.indexOf(name) + 1];
const fate = readFileSync(valueOf("--model"), "utf8").split(" ")[0];
if (fate === "broken") {
  console.error("loading\nerror: unknown model architecture");
  process.exit(1);
}

/**
 * Heavy weights answer 503 for the first two seconds after the start, all others are ready at
 * once.
 */
const loadedAt = Date.now() + (fate === "heavy" ? 2000 : 0);

const server = createServer(async (request, response) => {
  const isOpen = ["/health", "/v1/models"].includes(request.url);
  // The key is checked before the loading state, so a request with a wrong key gets 401 even while
  // the model still loads.
  if (!isOpen && request.headers.authorization !== `Bearer ${process.env.LLAMA_API_KEY}`) return response.writeHead(401).end("{}");
  // Silent weights stay at this answer for as long as the process lives.
  if (fate === "silent" || Date.now() < loadedAt) return response.writeHead(503).end('{"error":{"message":"Loading model"}}');
  if (request.url === "/health") return response.end('{"status":"ok"}');
  if (request.url === "/v1/models") return response.end(JSON.stringify({ data: [{ id: valueOf("--alias") }] }));

  let text = "";
  for await (const piece of request) text += piece;
  const { stream, messages } = JSON.parse(text);
  const prompt = messages.at(-1).content;
  if (typeof prompt !== "string") return response.writeHead(500).end('{"error":{"message":"image input is not supported"}}');
  // The process dies before any header is written, so the client sees a broken connection instead
  // of an error status.
  if (prompt.includes("Break down")) process.exit(1);
  const words = ["The", " engine", " answers."];
  const usage = { prompt_tokens: 7, completion_tokens: words.length };
  if (!stream) return response.end(JSON.stringify({ choices: [{ message: { content: words.join("") } }], usage }));
  response.writeHead(200, { "content-type": "text/event-stream" });
  const send = (event) => response.write(`data: ${JSON.stringify(event)}\n\n`);
  for (const content of words) {
    send({ choices: [{ delta: { content } }] });
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  send({ choices: [{ delta: {}, finish_reason: "stop" }] });
  // The usage comes after the finish reason in an event of its own, whose `choices` are empty; a
  // reader must not count on a first choice.
  send({ choices: [], usage });
  response.end("data: [DONE]\n\n");
});
server.on("error", () => process.exit(1));
server.listen(Number(valueOf("--port")), valueOf("--host"));
