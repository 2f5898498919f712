import { expect, test } from "vitest";
import { motionBackgroundMarkup } from "./motion-background";

test("the moving background is made of three tiles of slanted forms", () => {
  const markup = motionBackgroundMarkup(" ");
  expect(markup).toMatch(/^<div class="tv-motion-background" data-forms="22">/);
  expect(motionBackgroundMarkup(" lt-card__texture ")).toContain('"tv-motion-background lt-card__texture"');
  const forms = [...markup.matchAll(/data-form="(\d+)" data-tile="(-?\d+)"[^>]*style="([^"]*)"/g)];
  expect(forms.length).toBe(66);
  const [, number, tile, style] = forms[0]!;
  expect([number, tile]).toEqual(["1", "-100"]);
  expect(style).toContain("left:33.894%;top:0.000%;width:3.185%;height:15.665%;");
  expect(style).toContain("--tv-motion-skew:-45.000deg");
  // A wide form may not slant by its whole height.
  expect(forms[11]![3]).toContain("--tv-motion-skew:-43.199deg");
  const seconds = [...markup.matchAll(/form-duration:([\d.]+)s/g)].map(([, each]) => Number(each));
  expect(Math.min(...seconds)).toBe(5.6);
});
