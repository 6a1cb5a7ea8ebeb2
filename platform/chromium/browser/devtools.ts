import type { Readable, Writable } from "node:stream";
import { StringDecoder } from "node:string_decoder";
import { Emitter } from "../../signal.ts";

/**
 * Frames with a process of their own wait, when they begin, for what belongs before their first script. Workers
 * wait too, whether they are followed or not: who follows them has to let them go on.
 */
export const framesAndWorkers = {
  autoAttach: true,
  waitForDebuggerOnStart: true,
  flatten: true,
  filter: [{ type: "iframe" }, { type: "worker" }],
};

/** Something the browser reports of one session. */
export interface DevToolsEvent {
  readonly method: string;
  // biome-ignore lint/suspicious/noExplicitAny: the protocol's records are read where they are used
  readonly params: any;
}

interface Message extends DevToolsEvent {
  readonly id?: number;
  readonly sessionId?: string;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
}

interface Waiting {
  readonly method: string;
  readonly sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The browser's debugging pipe: JSON texts, each ended by a zero byte. */
export class DevTools {
  /** The browser itself. */
  readonly root: Session = new Session(this, undefined);
  #output: Writable;
  #sessions = new Map<string, Session>();
  #waiting = new Map<number, Waiting>();
  #lastId = 0;
  #ended = false;

  constructor(input: Readable, output: Writable) {
    this.#output = output;
    // A browser that dies breaks the pipe; `end` tells whoever waits.
    output.on("error", () => {});
    input.on("error", () => {});
    const decoder = new StringDecoder();
    let begun = "";
    input.on("data", (chunk: Buffer) => {
      // Only what is new is searched: a picture or a PDF comes in thousands of pieces.
      const texts = decoder.write(chunk).split("\0");
      texts[0] = begun + texts[0];
      begun = texts.pop() ?? "";
      for (const text of texts) this.#receive(JSON.parse(text));
    });
  }

  send(sessionId: string | undefined, method: string, params: object): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.#ended) return reject(new Error(`${method}: the browser has ended.`));
      const id = ++this.#lastId;
      this.#waiting.set(id, { method, sessionId, resolve, reject });
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  /** The browser has ended: all that was asked fails, all sessions are over. */
  end(): void {
    this.#ended = true;
    for (const id of this.#sessions.keys()) this.#over(id);
    this.#fail(() => true, "the browser has ended.");
  }

  #receive(message: Message): void {
    if (message.id !== undefined) {
      const waiting = this.#waiting.get(message.id);
      this.#waiting.delete(message.id);
      if (message.error) waiting?.reject(new Error(`${waiting.method}: ${message.error.message}`));
      else waiting?.resolve(message.result);
      return;
    }
    const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.root;
    if (message.method === "Target.attachedToTarget") {
      const { sessionId } = message.params;
      const attached = new Session(this, sessionId);
      this.#sessions.set(sessionId, attached);
      session?.attached.emit({ session: attached, target: message.params.targetInfo });
    } else if (message.method === "Target.detachedFromTarget") {
      this.#over(message.params.sessionId);
    } else {
      session?.events.emit(message);
    }
  }

  #over(id: string): void {
    const session = this.#sessions.get(id);
    this.#sessions.delete(id);
    this.#fail(waiting => waiting.sessionId === id, "the page is gone.");
    session?.detached.emit();
  }

  #fail(which: (waiting: Waiting) => boolean, reason: string): void {
    for (const [id, waiting] of this.#waiting) {
      if (!which(waiting)) continue;
      this.#waiting.delete(id);
      waiting.reject(new Error(`${waiting.method}: ${reason}`));
    }
  }
}

export interface Target {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
}

/** Talks with one page or frame of the browser, from the moment it is attached until it is gone. */
export class Session {
  readonly events = new Emitter<DevToolsEvent>();
  readonly attached = new Emitter<{ session: Session; target: Target }>();
  readonly detached = new Emitter();
  #devTools: DevTools;
  #id: string | undefined;

  constructor(devTools: DevTools, id: string | undefined) {
    this.#devTools = devTools;
    this.#id = id;
  }

  // biome-ignore lint/suspicious/noExplicitAny: the protocol's records are read where they are used
  send(method: string, params: object = {}): Promise<any> {
    return this.#devTools.send(this.#id, method, params);
  }

  /** Sends what may come too late for a page that is just going. */
  tell(method: string, params: object = {}): void {
    this.send(method, params).catch(() => {});
  }

  /** The value of a script, awaited when it is a promise. */
  async run<T>(expression: string, options: object = {}): Promise<T> {
    const { result, exceptionDetails } = await this.send("Runtime.evaluate", {
      expression,
      awaitPromise: true,
      returnByValue: true,
      ...options,
    });
    if (exceptionDetails) {
      const { exception, text } = exceptionDetails;
      throw new Error(exception?.description ?? exception?.value ?? text);
    }
    return result.value;
  }
}
