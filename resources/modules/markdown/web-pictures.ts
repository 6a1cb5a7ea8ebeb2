/**
 * The pictures of the web that the user has had shown. No other is asked for: its request would tell whoever wrote the
 * note that it is being read, when and where.
 */
import { useState } from "react";
import { base64Of, bytesOf } from "../../../main/common/base64.ts";
import { notices } from "../common/notices.ts";
import { type Picture, pictureOfFile } from "../common/office-picture.ts";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";

/** By their addresses. */
export type WebPictures = ReadonlyMap<string, Picture>;

export interface ShownPictures {
  readonly pictures: WebPictures;
  /** Where this page finds them. */
  readonly places: ReadonlyMap<string, string>;
  /** Fetches one, and says so when none comes. */
  show(address: string): Promise<void>;
}

export function useWebPictures(): ShownPictures {
  const [shown, setShown] = useState({
    pictures: new Map<string, Picture>(),
    places: new Map<string, string>(),
  });
  const show = async (address: string) => {
    const picture = await notices.during(texts.fetchingPicture, () => fetched(address));
    if (!picture) return void notices.problem(texts.pictureNotFetched);
    const place = URL.createObjectURL(new Blob([picture.bytes], { type: typeOf(picture) }));
    setShown(({ pictures, places }) => ({
      pictures: new Map(pictures).set(address, picture),
      places: new Map(places).set(address, place),
    }));
  };
  return { ...shown, show };
}

/** For a text that leaves this page. */
export function inlined(pictures: WebPictures): ReadonlyMap<string, string> {
  const inline = (picture: Picture) => `data:${typeOf(picture)};base64,${base64Of(picture.bytes)}`;
  return new Map([...pictures].map(([address, picture]) => [address, inline(picture)]));
}

const typeOf = ({ format }: Picture) => `image/${format}`;

async function fetched(address: string): Promise<Picture | undefined> {
  const file = await tavri.ai.fetchImage(address);
  if (!file) return undefined;
  const bytes = bytesOf(file.base64);
  // The host tells only the types of bitmaps.
  const isDrawing = bytes[0] === "<".charCodeAt(0);
  return pictureOfFile(bytes, isDrawing ? "image/svg+xml" : file.mime).catch(() => undefined);
}
