/** The JSON object that a model wrote, whatever stands around it; undefined when there is none. */
export function jsonInReply(reply: string): unknown {
  try {
    return JSON.parse(reply.slice(reply.indexOf("{"), reply.lastIndexOf("}") + 1));
  } catch {
    return undefined;
  }
}
