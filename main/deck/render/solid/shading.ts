/*
 * Turns a face's own colour into the one colour that it is painted with. The scene's rig is looked
 * up and turned as a whole, then each light yields a diffuse share from `lit` and a highlight from
 * `seen`. Shares scale the base colour channel by channel, while highlights are added equally to
 * all three.
 */
import { hexColor } from "../../../common/hex-color.ts";
import { sum } from "../../../common/values.ts";
import type { Scene3D } from "../../model/index.ts";
import { parseRgb } from "../colors.ts";
import { rotToDeg } from "../units.ts";
import { LIGHT_DIRECTIONS, lightRigNamed, type Material } from "./light-presets.ts";
import { aboutX, aboutY, aboutZ, dot, inTurn, type Turn, unit, type Vector } from "./vectors.ts";

function lightTurn({ lightRot, lightDir = "t" }: Scene3D): Turn {
  if (lightRot) return inTurn(aboutX(-rotToDeg(lightRot.lat)), aboutY(-rotToDeg(lightRot.lon)));
  // "br" has index 3 and gives 135 degrees; an unknown direction has index -1 and counts as "t".
  return aboutZ(45 * Math.max(LIGHT_DIRECTIONS.indexOf(lightDir), 0));
}

/** The colour of a face under the scene's lights: `lit` is the normal that they fall on, `seen` the one in view. */
export function shadeColor(
  color: string,
  lit: Vector,
  seen: Vector,
  material: Material,
  scene: Scene3D,
): string {
  const rig = lightRigNamed(scene.lightRig);
  const turn = lightTurn(scene);
  const lights = rig.lights.map(({ color, diffuse, direction: [x, y, z] }) => {
    const toward = unit(turn([y, -x, -z]));
    // Halfway between the light and the viewer, who looks from [0, 0, 1].
    const halfway = unit([toward[0], toward[1], toward[2] + 1]);
    const gloss = Math.max(0, dot(seen, halfway)) ** material.shin;
    return {
      color,
      share: diffuse ? Math.max(0, dot(lit, toward)) * material.diffuse : 0,
      highlight: gloss * material.spec * Math.max(...color),
    };
  });
  const { rim = 1 } = material;
  // With a rim of 0.45, a face whose normal has z 0.5 keeps 0.45 + 0.55 * 0.5 = 0.725 of its
  // light.
  const facing = rim + (1 - rim) * Math.min(1, Math.abs(seen[2]));
  const highlight = 255 * sum(lights.map(light => light.highlight));
  return hexColor(
    parseRgb(color).map((base, channel) => {
      const received = sum(lights.map(light => light.share * (light.color[channel] ?? 0)));
      return base * (rig.ambient * material.ambient + received) * facing + highlight;
    }),
  );
}
