export interface CreationFrame {
  /** "" for a function without a name. */
  functionName: string;
  url: string;
  line: number;
  column: number;
}

/** What follows was the framework's own work. */
const endOfOwners = "react_stack_bottom_frame";
const frameLine = /^\s*at (?:(?:async |new )?(.*?) \()?(\S.*?):(\d+):(\d+)\)?$/;
const mostFrames = 60;

/** The places in which the owner's components made an element and what is around it, innermost first. */
export function creationFrames(stacks: readonly string[]): CreationFrame[] {
  return stacks.flatMap((stack) => {
    const [owners = ""] = stack.split(endOfOwners);
    return owners.split("\n").flatMap((text): CreationFrame[] => {
      const [, functionName = "", url, line, column] = frameLine.exec(text) ?? [];
      return url ? [{ functionName, url, line: Number(line), column: Number(column) }] : [];
    });
  }).slice(0, mostFrames);
}
