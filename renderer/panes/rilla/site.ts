/** The calls to the notes site. Each goes out in the name of the user for whom it was begun, or fails with a text for her. */
import type { NotesStatus } from "../../../bridge/records/work.ts";
import { recordOf, stringOf } from "../../../main/common/loose-values.ts";
import { tavri } from "../../bridge.ts";
import type { AppStore } from "../../store/index.ts";
import { sameUser } from "../common/index.ts";
import {
  checkinFromServer,
  forumTopicFromServer,
  leaveFromServer,
  noteFromRecord,
  noteFromServer,
  postFromServer,
  profileFromServer,
  type RillaNote,
  rowsOf,
  tasksFromBoard,
} from "./records.ts";

export function rillaBridge() {
  const bridge = tavri()?.rilla;
  if (!bridge) throw new Error("Chưa có cầu nối Fennik ở tiến trình chính (window.tavri.rilla).");
  return bridge;
}

/** The site has understood the call, and does not answer it. */
class Refused extends Error {}

/** The site no longer takes the stored key. */
export class KeyRefused extends Refused {}

/** The site has no record of that name. */
class NotFound extends Error {}

export const noteDoctype = "Rilla Note";

export type RillaData = typeof noData;
export const noData = {
  ...profileFromServer({}, []),
  notes: [].map(noteFromServer),
  tasks: tasksFromBoard({}),
  checkin: checkinFromServer({}),
  leaveTypes: [] as string[],
  leaveApplications: [].map(leaveFromServer),
};

/** A group's name, or null for the whole organisation. */
export type Channel = string | null;

export type RillaSite = ReturnType<typeof siteFor>;

const sites = new WeakMap<AppStore, { account: string | undefined; site: RillaSite }>();

/** The site as the signed-in user enters it, whichever pane asks. */
export function rillaSiteOf(store: AppStore): RillaSite {
  const { account } = store.state();
  const known = sites.get(store);
  if (known && known.account === account) return known.site;
  const site = siteFor(sameUser(store));
  sites.set(store, { account, site });
  return site;
}

function siteFor(requireUser: () => void) {
  let joining: Promise<NotesStatus> | undefined;
  let joins = 0;
  /** Whose key the calls go with. */
  let user: string | undefined;

  /** Takes note of who the calls are made for. */
  function enteredAs(status: NotesStatus): NotesStatus {
    user = status.connected ? status.user : undefined;
    return status;
  }

  /** Enters with the application's sign-in. One at a time: the next one makes the key of the last worthless. */
  function join(): Promise<NotesStatus> {
    joining ??= enter().finally(() => {
      joining = undefined;
      joins++;
    });
    return joining;
  }

  async function enter(): Promise<NotesStatus> {
    requireUser();
    const reply = await rillaBridge().vaoBangPhien();
    if ("error" in reply) throw new KeyRefused(reply.error);
    return enteredAs(reply);
  }

  /** The user may have entered the site on another computer meanwhile: then this one gets a new key, too. */
  async function call(method: string, args: Record<string, unknown> = {}): Promise<unknown> {
    const [joinsBefore, userBefore] = [joins, user];
    return ask(method, args).catch(async failure => {
      if (!(failure instanceof KeyRefused)) throw failure;
      if (joins === joinsBefore) await join();
      if (user !== userBefore) throw failure;
      return ask(method, args);
    });
  }

  async function ask(method: string, args: Record<string, unknown>): Promise<unknown> {
    requireUser();
    const reply = await rillaBridge().call({ method, args, http: "POST" });
    if (reply.ok) return reply.data;
    const { status = 0, error } = reply;
    if (status === 404) throw new NotFound(error);
    if (status === 401 || status === 403) throw new KeyRefused(error);
    throw status >= 400 && status < 500 ? new Refused(error) : new Error(error);
  }

  const callRows = (method: string, args: Record<string, unknown> = {}) =>
    call(method, args).then(rowsOf);

  async function loadNotes() {
    const lists = await Promise.all(
      [0, 1].map(archived => callRows("rilla.api.notes.search", { archived })),
    );
    return lists.flat().map(noteFromServer);
  }

  /**
   * The note as the site holds it now; nothing when it was deleted. A list may lack one that is there. What the site does
   * not tell is as in `known`: where it tells no whole records at all, that is everything.
   */
  async function loadNote(known: RillaNote): Promise<RillaNote | undefined> {
    try {
      const args = { doctype: noteDoctype, name: known.name };
      return noteFromRecord(recordOf(await call("frappe.client.get", args)), known);
    } catch (failure) {
      if (failure instanceof NotFound) return undefined;
      if (failure instanceof Refused) return known;
      throw failure;
    }
  }

  const loadLeave = async () =>
    (await callRows("rilla.api.leave.my_applications", { limit: 20 })).map(leaveFromServer);

  /** All that the screens show, in two waits. A site without leave or a user search still loads. */
  async function loadAll(): Promise<RillaData> {
    const [me, notes, board, today] = await Promise.all([
      call("rilla.api.me.me"),
      loadNotes(),
      call("rilla.api.tasks.board", { scope: "mine" }),
      call("rilla.api.checkin.today"),
    ]);
    const [types, leaveApplications, users] = await Promise.all([
      callRows("rilla.api.leave.types").catch(() => []),
      loadLeave().catch(() => []),
      callRows("rilla.api.users.search", { query: "", limit: 50 }).catch(() => []),
    ]);
    return {
      ...profileFromServer(me, users),
      notes,
      tasks: tasksFromBoard(board),
      checkin: checkinFromServer(today),
      leaveTypes: types.map(({ name }) => stringOf(name)),
      leaveApplications,
    };
  }

  const channelArgs = (group: Channel) => ({
    channel_type: group === null ? "Organization" : "Group",
    group,
  });

  return {
    enteredAs,
    join,
    call,
    loadAll,
    loadNote,
    loadLeave,
    loadMessages: async (channel: Channel) =>
      (await callRows("rilla.api.messages.list_messages", channelArgs(channel))).map(
        postFromServer,
      ),
    sendMessage: (channel: Channel, content: string) =>
      call("rilla.api.messages.send", { ...channelArgs(channel), content }),
    loadForumTopics: async (group: Channel) =>
      (await callRows("rilla.api.forum.list_topics", { group })).map(forumTopicFromServer),
    createForumTopic: (group: Channel, title: string, content: string) =>
      call("rilla.api.forum.create_topic", { group, title, content }),
    loadForumPosts: async (topic: string) =>
      (await callRows("rilla.api.forum.list_posts", { topic })).map(postFromServer),
    replyForumTopic: (topic: string, content: string) =>
      call("rilla.api.forum.reply", { topic, content }),
  };
}
