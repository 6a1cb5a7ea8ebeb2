/** The material libraries of OBJ models: which pictures lie on the surfaces. */

/** "map_Kd -s 2 2 1 wood.png": what the picture is for, how it lies, and its file. */
const PICTURE_LINE = /^([ \t]*(?:map_\w+|bump|norm|disp|decal|refl)[ \t]+)(\S.*)$/gim;
const OPTION = /^-(?:mm[ \t]+\S+[ \t]+\S+|[ost](?:[ \t]+[-+.\d]+){1,3}|\w+[ \t]+\S+)[ \t]+/i;
/** The reader of the page takes any other for a part of the file's name. */
const KNOWN_OPTION = /^-(?:s|o|mm|bm)\s/i;

/**
 * The library with other files for its pictures. `edit` is given the path of each from the library's folder; a surface
 * for which it gives nothing goes without.
 */
export function withPictures(library: string, edit: (path: string) => string | undefined): string {
  return library.replace(PICTURE_LINE, (_, purpose: string, rest: string) => {
    let name = rest.trim();
    let options = "";
    for (let option = OPTION.exec(name); option; option = OPTION.exec(name)) {
      if (KNOWN_OPTION.test(option[0])) options += option[0];
      name = name.slice(option[0].length);
    }
    const path = edit(name.replaceAll("\\", "/").replace(/^\.\//, ""));
    return path === undefined ? "" : purpose + options + path;
  });
}
