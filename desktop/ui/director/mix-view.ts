// The cameras that the automatic director may use, each with its share of the air time.

import { setText } from "../../../public/js/common/write";
import { element } from "../dom";
import { i18n, t } from "../i18n";
import { i18nElement } from "../page";
import { type CameraMix, setCameraShare, toggleCamera, totalShare } from "./camera-mix";
import { findCamera, mixCandidates } from "./console-core";
import type { ConsoleState, View } from "./console-state";
import { createRowKeeper } from "./rows";

interface MixActions {
  /** While a slider moves, the mix changes on the page alone. */
  show(mix: CameraMix): void;
  store(mix: CameraMix): void;
  /** The slider was let go. */
  storeShare(camera: string, share: string): void;
}

export function createMixList(actions: MixActions): View {
  const list = element("ul", { className: "dc-mix" });
  const keepRows = createRowKeeper(list);
  const reset = i18nElement("button", { className: "btn-sm", type: "button" }, "director.mix.reset");
  reset.addEventListener("click", () => actions.store({}));
  const total = element("span");
  let mix: CameraMix = {};

  /** As it was before the slider moved: from there its way back gives the others what they had. */
  let before: CameraMix | undefined;

  function row(camera: string): HTMLElement {
    const box = element("input", { type: "checkbox" });
    const slider = element("input", { className: "slider", type: "range", attributes: { min: 1, max: 100 } });
    box.addEventListener("change", () => actions.store(toggleCamera(mix, camera, box.checked)));
    // Whoever lets it go where he took it has changed nothing, and no event says so.
    for (const begins of ["pointerdown", "keydown"]) {
      slider.addEventListener(begins, () => {
        before = undefined;
      });
    }
    slider.addEventListener("input", () => {
      before ??= mix;
      actions.show(setCameraShare(before, camera, slider.value));
    });
    slider.addEventListener("change", () => {
      before = undefined;
      actions.storeShare(camera, slider.value);
    });
    return element("li", { dataset: { camera } }, [
      element("label", { className: "choice" }, [
        box,
        element("span", {}, [camera, i18nElement("small", {}, "director.mix.missing")]),
      ]),
      slider,
      element("output", { className: "slider-val" }),
    ]);
  }

  /** The rows themselves stay, or the slider would slip from the operator's hand. */
  function drawShares({ snapshot }: ConsoleState): void {
    const chosen = Object.keys(mix).length;
    for (const row of list.children as HTMLCollectionOf<HTMLElement>) {
      const camera = row.dataset["camera"]!;
      const isChosen = Object.hasOwn(mix, camera);
      const [box, slider] = row.querySelectorAll("input");
      row.classList.toggle("chosen", isChosen);
      box!.checked = isChosen;
      slider!.value = String(mix[camera] ?? 1);
      slider!.disabled = !isChosen || chosen < 2;
      slider!.setAttribute("aria-label", t("director.mix.share", { camera }));
      row.querySelector("small")!.hidden =
        snapshot.cameras.length === 0 || findCamera(snapshot.cameras, camera) !== undefined;
      setText(row.querySelector("output")!, `${mix[camera] ?? 0}%`);
    }
  }

  let drawn = "";
  return {
    element: element("div", { className: "dc-fold" }, [list, element("footer", {}, [total, reset])]),
    draw(state) {
      mix = state.mix;
      const candidates = mixCandidates(state.snapshot, mix);
      const shown = JSON.stringify([candidates, state.snapshot.cameras, mix, i18n.locale()]);
      reset.disabled = state.isLost || Object.keys(mix).length === 0;
      if (shown === drawn) return;
      drawn = shown;
      keepRows(candidates.map((camera) => ({ key: camera, shows: camera, build: () => row(camera) })));
      drawShares(state);
      setText(total, t("director.mix.total", { percent: totalShare(mix) }));
    },
  };
}
