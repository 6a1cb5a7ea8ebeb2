/*
 * Gives a clipboard, pictures and screens whose methods here all reject with an error that names
 * what is missing.
 */
import type { Clipboard, Images, Screens } from "../../index.ts";

/** What the desktop shell cannot do yet says so, and never passes for done. */
export function unavailable(what: string): Error {
  return new Error(`${what} is not available in this version of Tavri.`);
}

/**
 * Being async, it rejects instead of throwing at the call. A promise of `never` fits whatever
 * result a method promises, so one function serves several.
 */
const fail = (what: string) => async (): Promise<never> => {
  throw unavailable(what);
};
const clipboard = fail("The clipboard");
const pictures = fail("Reading pictures");
const screens = fail("Looking at the screens");

export const noClipboard: Clipboard = {
  write: clipboard,
  writeFormat: clipboard,
  formats: clipboard,
  readPng: clipboard,
  readText: clipboard,
  readFormat: clipboard,
};
export const noImages: Images = { decode: pictures, thumbnail: pictures };
export const noScreens: Screens = {
  all: screens,
  primary: screens,
  matching: screens,
  sources: screens,
  capture: screens,
};
