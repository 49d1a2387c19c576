import { createHash } from "node:crypto";
import { basename, resolve } from "node:path";
import { z } from "zod";
import { runGit } from "../coder/run-git.ts";
import { askRepository } from "./exact-git.ts";

const author = {
  GIT_AUTHOR_NAME: "Studio", GIT_AUTHOR_EMAIL: "studio@localhost", GIT_COMMITTER_NAME: "Studio", GIT_COMMITTER_EMAIL: "studio@localhost",
};

const notesSchema = z.object({
  /** Files that stood there too, but are too large to keep. */
  leftOut: z.array(z.string()).default([]),
  /** Files that nobody else on the computer may read. */
  ownersOnly: z.array(z.string()).default([]),
  /** What was put back afterwards. Only in a tree that was saved to be able to undo that. */
  before: z.object({ restoredFrom: z.string(), onlyFile: z.string().optional(), at: z.number(), isOfUndo: z.boolean() }).optional(),
});
export type TreeNotes = z.infer<typeof notesSchema>;

/** The owner's checkpoints, and what the studio saves by itself before it puts something back. */
type Shelf = "checkpoints" | "undo";

export interface SavedTree {
  shelf: Shelf;
  name: string;
  title: string;
  commit: string;
  commitShort: string;
  createdAt: number;
  notes: TreeNotes;
}

const fields = ["refname", "objectname", "objectname:short", "creatordate:unix", "contents:subject", "contents:body"];
const format = fields.map((field) => `%(${field})%00`).join("");
const savedLine = /refs\/daravor\/(checkpoints|undo)\/\w+\/([^\0]+)\0(\w+)\0(\w+)\0(\d+)\0([^\0]*)\0([^\0]*)\0\n/g;

/**
 * States of one folder, in the git repository that it belongs to. Each is a commit without parents, whose tree is the folder and
 * nothing else. The references stand apart from branches and tags, so that no push takes them along.
 */
export class SavedTrees {
  readonly #folder: string;
  #id: Promise<string> | undefined;

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** Gives its name, which has a number added where it is taken. */
  async save(shelf: Shelf, name: string, { tree, title, notes }: { tree: string; title: string; notes: TreeNotes }): Promise<string> {
    const message = `${title}\n\n${JSON.stringify(notes)}\n`;
    const commit = await runGit(this.#folder, ["commit-tree", "--no-gpg-sign", tree], { env: author, input: message });
    const place = await this.#placeOf(shelf);
    for (let count = 1; ; count++) {
      const freeName = count === 1 ? name : `${name}-${count}`;
      try {
        // With "" for what stood there before, nothing may.
        await runGit(this.#folder, ["update-ref", `${place}/${freeName}`, commit.trim(), ""]);
        return freeName;
      } catch (error) {
        if (count === 9) throw error;
      }
    }
  }

  /** The newest first. */
  async list(): Promise<SavedTree[]> {
    const places = await Promise.all([this.#placeOf("checkpoints"), this.#placeOf("undo")]);
    const lines = await runGit(this.#folder, ["for-each-ref", "--sort=-refname", "--sort=-creatordate", `--format=${format}`, ...places]);
    const saved = Array.from(lines.matchAll(savedLine), ([, shelf, name = "", commit = "", commitShort = "", seconds, title = "", body = ""]) => {
      return { shelf: shelf as Shelf, name, title, commit, commitShort, createdAt: Number(seconds) * 1000, notes: readNotes(body) };
    });
    return saved.toSorted((one, other) => (other.notes.before?.at ?? 0) - (one.notes.before?.at ?? 0));
  }

  async forget({ shelf, name }: Pick<SavedTree, "shelf" | "name">): Promise<void> {
    await runGit(this.#folder, ["update-ref", "-d", `${await this.#placeOf(shelf)}/${name}`]);
  }

  async #placeOf(shelf: Shelf): Promise<string> {
    return `refs/daravor/${shelf}/${await (this.#id ??= this.#folderId())}`;
  }

  /** Other projects and other working trees may share the folder's repository. */
  async #folderId(): Promise<string> {
    const [prefix = "", ownDirectory = "", sharedDirectory = ""] = await askRepository(this.#folder, "--show-prefix", "--git-dir", "--git-common-dir");
    const isMainTree = resolve(this.#folder, ownDirectory) === resolve(this.#folder, sharedDirectory);
    return createHash("sha256").update(isMainTree ? prefix : `${prefix}\0${basename(ownDirectory)}`).digest("hex").slice(0, 8);
  }
}

function readNotes(body: string): TreeNotes {
  try {
    return notesSchema.parse(JSON.parse(body));
  } catch {
    return { leftOut: [], ownersOnly: [] };
  }
}
