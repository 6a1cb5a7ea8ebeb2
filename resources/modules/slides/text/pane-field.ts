/**
 * The field of text that each pane of slides has. An input method writes only where a field had the keyboard before the
 * first letter, and some keyboards tell what they write only there. To the page it is the pane that has the keyboard.
 */
import { isComposing } from "../../common/composition.ts";
import { wroteNothing } from "../deck/keyboard.ts";
import { typeByKey } from "./typing.ts";

/** Always in sight, or the pane would scroll to it at each letter. */
const unseen =
  "position: sticky; top: 0; display: block; width: 1px; height: 1px; margin: 0 0 -1px; padding: 0; border: 0; opacity: 0; resize: none; pointer-events: none";

/** The `ref` of a pane. */
export function withField(pane: HTMLElement | null): void {
  if (!pane || pane.shadowRoot) return;
  const inside = pane.attachShadow({ mode: "open", delegatesFocus: true });
  inside.append(document.createElement("slot"));
  addField(pane, inside);
  new MutationObserver(() => describe(pane, inside)).observe(pane, { attributes: true });
}

/** Who hears the page is told of the pane, and of what is chosen in it, by what has the keyboard. */
function describe(pane: HTMLElement, inside: ShadowRoot): void {
  const field = inside.querySelector("textarea") as HTMLTextAreaElement;
  const chosen = pane.getAttribute("aria-activedescendant");
  field.ariaLabel = pane.ariaLabel;
  field.ariaControlsElements = chosen ? [pane] : null;
  field.ariaActiveDescendantElement = chosen ? document.getElementById(chosen) : null;
}

function addField(pane: HTMLElement, inside: ShadowRoot): void {
  const field = document.createElement("textarea");
  field.style.cssText = unseen;
  inside.prepend(field);
  describe(pane, inside);

  const own = new AbortController();
  const options = { signal: own.signal };
  const write = () => {
    const { value } = field;
    field.value = "";
    if (value && !typeByKey(value)) wroteNothing(value);
  };
  field.addEventListener(
    "beforeinput",
    event => /^insert(Composition)?Text$/.test(event.inputType) || event.preventDefault(),
    options,
  );
  field.addEventListener("input", () => isComposing() || write(), options);
  field.addEventListener("compositionend", write, options);
  field.addEventListener(
    "compositionstart",
    () => {
      if (!typeByKey("", field)) return;
      // The text that is being opened has this one now.
      own.abort();
      addField(pane, inside);
    },
    options,
  );
}
