// The rooms of src/, from top to bottom: a file imports at run time from its own room and those below.
const rooms = [
  "app", "ui", "turn", "agent", "workbench", "devices", "bots", "connectors", "plans",
  "projects", "knowledge", "voice", "conversation", "models", "settings", "platform", "common",
];

/** The screens of a room stand in ui/ under the same word, mostly two folders deep. */
function crossRoomPath(room) {
  const stepsUp = room === "ui" ? "{3,}" : "+";
  return { regex: `^(\\.\\./)${stepsUp}(${rooms.join("|")})/`, message: "Write imports from another room as #room/path.ts." };
}

function roomRule(room, index) {
  const higher = rooms.slice(0, index);
  const upwards = {
    regex: `^#(${higher.join("|")})/`,
    allowTypeImports: true,
    message: `${room}/ imports only from itself and the rooms below it; type-only imports are free.`,
  };
  const patterns = higher.length ? [upwards, crossRoomPath(room)] : [crossRoomPath(room)];
  return { files: [`src/${room}/**`], rules: { "no-restricted-imports": ["error", { patterns }] } };
}

const hostRule = {
  files: ["host/**"],
  rules: {
    "no-restricted-imports": ["error", {
      patterns: [{
        regex: `^(#(${rooms.slice(0, -1).join("|")})/|(\\.\\./)+src/)`,
        message: "The host imports from src/ only what stands in common/, as #common/path.ts.",
      }],
    }],
  },
};

export default {
  plugins: ["import", "typescript", "react", "jsx-a11y", "unicorn", "oxc"],
  categories: { correctness: "error" },
  rules: {
    "import/no-cycle": ["error", { ignoreTypes: true }],
    "react/react-in-jsx-scope": "off",
    "react/rules-of-hooks": "error",
    "react/exhaustive-deps": "error",
    "typescript/no-explicit-any": "error",
    "typescript/no-non-null-assertion": "error",
    "eqeqeq": ["error", "smart"],
    "no-console": "off",
    // Copying a list before calling what stands in it: a listener may add or take away others.
    "unicorn/no-useless-spread": "off",
  },
  overrides: [...rooms.map(roomRule), hostRule],
  ignorePatterns: ["dist/**", "test-results/**", "playwright-report/**"],
};
