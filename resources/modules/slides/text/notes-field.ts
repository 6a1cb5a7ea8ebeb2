/** The field with the speaker's notes of a slide, which others may be writing too. */
import { differencesTo, mergeTexts } from "../../../../main/common/merged-texts.ts";
import { afterChanges, change } from "../deck/changes.ts";
import { Draft } from "../deck/draft.ts";
import { targetOf } from "../deck/edit.ts";
import { chosenAgain, deck, sceneOf } from "../deck/state.ts";
import { tavri } from "../tavri.ts";

type Field = Pick<HTMLTextAreaElement, "value" | "setRangeText">;

export class NotesField {
  readonly #field: Field;
  /** What it held when it last was as the deck had it. */
  #known = "";
  #draft: Draft | undefined;
  /** The state of the deck in which the typing began. */
  #given = deck.now;
  /** Words are being put together, which a change from outside would tear. */
  #isComposing = false;

  constructor(field: Field) {
    this.#field = field;
  }

  typed(): void {
    if (!this.#draft) {
      this.#given = deck.now;
      this.#draft = new Draft(
        () => this.#send(),
        () => {
          this.#draft = undefined;
        },
        () => {
          const now = chosenAgain(this.#given);
          const slide = now && sceneOf(now)?.durableId;
          return slide ? { slide } : undefined;
        },
      );
    }
    this.#draft.changed();
  }

  compose(isComposing: boolean): void {
    this.#isComposing = isComposing;
    if (!isComposing) void this.show(deck.now.slideIndex);
  }

  end(): void {
    this.#draft?.end();
  }

  /** Shows the notes of a slide as they are now, unless the user is ahead: then it comes with what is sent next. */
  show(slideIndex: number): Promise<void> {
    return afterChanges(async () => {
      // Somebody has deleted the slide.
      if (this.#draft && !chosenAgain(this.#given)) this.end();
      const notes = await tavri.slides.getNotes(slideIndex);
      const { value } = this.#field;
      if (value !== this.#known || this.#isComposing) return;
      for (const { from, to, otherFrom, otherTo } of differencesTo(
        notes.split(""),
        value.split(""),
      ))
        this.#field.setRangeText(notes.slice(otherFrom, otherTo), from, to, "preserve");
      this.#known = notes;
    });
  }

  async #send(): Promise<void> {
    const { value } = this.#field;
    const given = this.#given;
    let isWritten = false;
    try {
      await change(async () => {
        // Its user has been told, and has a copy.
        if (deck.now.isShared && !chosenAgain(given)) {
          await tavri.cowork.keepTyped(value);
          return false;
        }
        const { slideIndex } = targetOf(given);
        const text = mergeTexts(this.#known, value, await tavri.slides.getNotes(slideIndex));
        isWritten = await tavri.slides.setNotes({ slideIndex, text });
        if (isWritten) this.#known = value;
        return isWritten;
      });
    } finally {
      if (!isWritten) {
        this.#known = this.#field.value;
        await this.show(deck.now.slideIndex);
      }
    }
  }
}
