import { Button, Dialog } from "../../../ui/index.ts";
import { commonTexts } from "../common/index.ts";
import type { Asked } from "./session.ts";
import { texts } from "./texts.ts";

/** Asks the user whether a step is to be made all the same. */
export function QuestionDialog({ title, text, answer }: Asked) {
  const decline = () => answer(false);
  return (
    <Dialog
      title={title}
      lead={text}
      onClose={decline}
      actions={
        <>
          <Button onClick={decline}>{commonTexts.cancel}</Button>
          <Button look="primary" data-autofocus onClick={() => answer(true)}>
            {texts.goOn}
          </Button>
        </>
      }
    />
  );
}
