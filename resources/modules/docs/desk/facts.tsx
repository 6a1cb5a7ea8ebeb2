/*
 * Lists pairs of name and value in a dialog that is closed by its button or by itself, both
 * through `onClose`.
 */
import { Button, Dialog } from "../../../../ui/index.ts";
import { commonTexts } from "../../common/index.ts";

export interface Facts {
  readonly title: string;
  /**
   * The name is the key of its line on the screen, so no two lines may share one.
   */
  readonly lines: readonly (readonly [name: string, value: string])[];
}

/** Something to read and close: the counts of words, the keys. */
export function FactsDialog({ title, lines, onClose }: Facts & { onClose(): void }) {
  const close = (
    <Button look="primary" onClick={onClose}>
      {commonTexts.close}
    </Button>
  );
  return (
    <Dialog title={title} className="facts" onClose={onClose} actions={close}>
      <dl>
        {lines.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </Dialog>
  );
}
