/**
 * Finds tests by matching single lines, not by parsing, in files whose folder or name marks them
 * as tests. The file's ending picks the Python or the script reader, which gives name, kind and
 * command; the line number is added afterwards. A title that doesn't stand on the same line as its
 * call is not found.
 */
export interface DiscoveredTest {
  name: string;
  kind: "pytest" | "test" | "it" | "describe";
  line: number;
  runCommand: string;
}

const mostTests = 40;
const testFolder = /(?:^|\/)(?:tests?|__tests__|spec)\//i;
const testFile = /\.(?:test|spec)\.[cm]?[jt]sx?$|(?:^|\/)(?:test_[^/]+|[^/]+_test)\.py$/i;
const pythonTest = /^\s*(?:async\s+)?def\s+(test_\w*)/;
const scriptTest = /^\s*(?:await\s+)?(test|it|describe)(?:\.(?:only|skip))?\s*\(\s*(["'`])(.{1,120}?)(?<!\\)\2/;

/** The tests in a file, each with the command that runs it alone. */
export function discoverTestsInFile(filePath: string, text: string): DiscoveredTest[] {
  const path = filePath.replaceAll("\\", "/");
  if (!testFolder.test(path) && !testFile.test(path)) return [];
  const read = path.endsWith(".py") ? readPythonTest : readScriptTest;
  return text.split(/\r?\n/).flatMap((line, index) => {
    const found = read(line, path);
    return found ? [{ ...found, line: index + 1 }] : [];
  }).slice(0, mostTests);
}

function readPythonTest(line: string, path: string): Omit<DiscoveredTest, "line"> | null {
  const name = pythonTest.exec(line)?.[1];
  return name ? { name, kind: "pytest", runCommand: `pytest "${path}" -k "${name}"` } : null;
}

function readScriptTest(line: string, path: string): Omit<DiscoveredTest, "line"> | null {
  const [, kind, quote = "", title] = scriptTest.exec(line) ?? [];
  if (!kind || !title) return null;
  const name = title.trim();
  // The values in a template title are unknown here, so `adds ${n} items` becomes "adds .* items".
  // A slash in front turns into a dot, since Node would take it for the start of a /pattern/.
  const pattern = `--test-name-pattern="${(quote === "`" ? name.split(/\$\{[^}]*\}/) : [name]).map(asPattern).join(".*").replace(/^\//, ".")}"`;
  const runCommand = path.endsWith(".ts") ? `npm run test -- ${pattern}` : `node --test ${pattern} "${path}"`;
  return { name, kind: kind as DiscoveredTest["kind"], runCommand };
}

/** What shells or patterns take for a sign of their own stands for any character. */
function asPattern(title: string): string {
  // The order matters: escapes before quotes go first, or they would become dots, and the
  // backslashes for double quotes come last for the same reason.
  return title.replace(/\\(?=["'`])/g, "").replace(/[\\^$*+?()[\]{}|`]/g, ".").replaceAll('"', '\\"');
}
