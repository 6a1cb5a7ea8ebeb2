/*
 * Lets the user sign with a saved signature or make a new one. A new one, drawn or from a picture,
 * passes through keep, which stores it and then signs with it; a saved one signs directly. Drawn
 * strokes are flat lists of alternating x and y in the pad's pixels, and are cut to their bounds
 * before they are stored.
 */
import { type PointerEvent, useEffect, useState } from "react";
import type { SavedSignature, SignatureData } from "../../../../bridge/records/pdf.ts";
import { boundsOf, grown } from "../../../../main/pdf/geometry.ts";
import { Button, Dialog, IconButton } from "../../../../ui/index.ts";
import { commonTexts, filled } from "../../common/index.ts";
import { set } from "../editor.ts";
import { pickPicture } from "../edits/pictures.ts";
import { sign } from "../edits/signatures.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";

/**
 * Joining an array to a string puts commas between its numbers, and in SVG further pairs after M
 * are lines: [10, 20, 15, 25] becomes "M10,20,15,25", a line from 10,20 to 15,25.
 */
const drawingOf = (paths: readonly number[][]) => paths.map(path => `M${path}`).join("");

/** Chooses a saved signature, or takes a new one: drawn here, or from a picture. */
export function SignatureDialog() {
  const [saved, setSaved] = useState<SavedSignature[]>([]);
  const [paths, setPaths] = useState<number[][]>([]);
  // An effect may return nothing but a cleanup function, so void drops the promise.
  useEffect(() => void tavri.signatures.list().then(setSaved), []);

  const close = () => set({ isSigning: false });
  // Four numbers are two points. A mere tap leaves one point, which draws no line and does not
  // enable the button to use the signature.
  const strokes = paths.filter(path => path.length >= 4);
  // Signing waits for the storing: if that fails, nothing is signed.
  const keep = async (data: SignatureData) => {
    await tavri.signatures.add(data);
    sign(data);
  };
  const fromPicture = async () => {
    const picture = await pickPicture(800);
    // Without a picture, the dialog stays as it is.
    if (picture) await keep({ kind: "image", ...picture });
  };
  const pointOf = ({ clientX, clientY, currentTarget }: PointerEvent) => {
    const { x, y } = currentTarget.getBoundingClientRect();
    return [clientX - x, clientY - y];
  };
  return (
    <Dialog
      title={texts.signature}
      className="signature-dialog"
      onClose={close}
      actions={
        <>
          <Button look="quiet" onClick={fromPicture}>
            {texts.signatureFromPicture}
          </Button>
          <Button onClick={close}>{commonTexts.cancel}</Button>
          <Button look="primary" disabled={!strokes.length} onClick={() => keep(trimmed(strokes))}>
            {texts.useSignature}
          </Button>
        </>
      }
    >
      <ul className="signatures">
        {saved.map(({ id, data }, index) => (
          <li key={id}>
            <button
              type="button"
              aria-label={filled(texts.savedSignature, index + 1)}
              onClick={() => sign(data)}
            >
              <svg viewBox={`0 0 ${data.width} ${data.height}`} aria-hidden>
                {data.kind === "image" ? (
                  <image href={data.image} width="100%" height="100%" />
                ) : (
                  <path d={drawingOf(data.paths)} />
                )}
              </svg>
            </button>
            <IconButton
              small
              icon="trash"
              label={texts.removeSignature}
              onClick={() => tavri.signatures.remove(id).then(setSaved)}
            />
          </li>
        ))}
      </ul>
      <div className="signature-head">
        <span className="field-label">{texts.drawSignature}</span>
        <Button small look="quiet" disabled={!paths.length} onClick={() => setPaths([])}>
          {texts.drawAgain}
        </Button>
      </div>
      <svg
        className="signature-pad"
        role="img"
        aria-label={texts.drawSignature}
        onPointerDown={event => {
          // With the pointer captured, a stroke that leaves the pad goes on, and the capture tells
          // the move handler that the pointer is pressed.
          event.currentTarget.setPointerCapture(event.pointerId);
          setPaths([...paths, pointOf(event)]);
        }}
        onPointerMove={event => {
          if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
          const point = pointOf(event);
          // Works from the latest state, not the rendered one, as several moves may arrive before
          // the next render. The press has already added the path that is extended here.
          setPaths(all => all.with(-1, [...(all.at(-1) ?? []), ...point]));
        }}
      >
        <path d={drawingOf(paths)} />
      </svg>
    </Dialog>
  );
}

/** Without the empty part of the pad around it. */
function trimmed(strokes: number[][]): SignatureData {
  // Leaves 3 pixels around the strokes, so that the line's thickness is not cut off. Points 10,20
  // and 50,40 give the bounds 7, 17, 53, 43, so width 46 and height 26.
  const [left, top, right, bottom] = grown(boundsOf(strokes.flat()), 3);
  // Odd places hold y, even ones x: the same stroke becomes 3,3,43,23.
  const paths = strokes.map(path => path.map((value, i) => value - (i % 2 ? top : left)));
  return { kind: "strokes", width: right - left, height: bottom - top, paths };
}
