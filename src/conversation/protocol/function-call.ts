import { isRecord } from "#common/is-record.ts";

type Fields = Readonly<Record<string, unknown>>;

/** Where models that have learned to call functions put the parameters. */
const holders = ["arguments", "parameters", "params", "args", "kwargs", "tool_input", "action_input", "input"];
/** What such a call says of itself. */
const ownFields = new Set(["id", "call_id", "index", "function", "tool_name"]);
const callTypes = new Set<unknown>(["function", "function_call", "tool_use", "tool_call"]);

/** The fields of a call, which may stand in an object of its own; null for what is none. */
export function unpackCall(value: unknown): Fields | null {
  const fields = asFields(value);
  if (!fields || [fields.tool, fields.action, fields.name].some((name) => typeof name === "string")) return fields;
  const inner = [fields.function, fields.function_call, fields.tool_call, fields.tool, fields.action].find(asFields);
  return asFields(inner) ?? fields;
}

/** Whether the parameters stand in an object of their own, as only in a call: `{"name":"bash","arguments":{"command":"ls"}}`. */
export function holdsParameters(value: unknown): boolean {
  const call = unpackCall(value);
  return call !== null && holders.some((name) => asParameters(name, call[name]));
}

/** Everything that was written for the tool, on one level. */
export function parametersIn(call: Fields): Fields {
  const holder = holders.find((name) => asParameters(name, call[name]));
  const parameters = holder && asParameters(holder, call[holder]);
  if (!parameters) return call;
  const isNamedByName = typeof (call.tool ?? call.action) !== "string";
  const isOwn = (name: string) => ownFields.has(name) || (name === "name" && isNamedByName) || (name === "type" && callTypes.has(call.type));
  const beside = Object.entries(call).filter(([name]) => name !== holder && !isOwn(name));
  return { ...Object.fromEntries(beside), ...parameters };
}

/** Whether JSON tells how a function can be called, and calls none. */
export function isDefinition(value: unknown): boolean {
  const call = unpackCall(value);
  const schemas = [call?.parameters, call?.input_schema, call?.inputSchema].map(asFields);
  return schemas.some((schema) => schema?.type === "object" && asFields(schema.properties) !== null);
}

function asParameters(holder: string, value: unknown): Fields | null {
  // What is typed into a page may be JSON too.
  if (typeof value !== "string" || holder === "input") return asFields(value);
  try {
    return asFields(JSON.parse(value));
  } catch {
    return null;
  }
}

function asFields(value: unknown): Fields | null {
  return isRecord(value) ? value : null;
}
