// The control desk: what is on air, and every button that changes it.

import { DIRECTOR_SPEEDS, DIRECTOR_STEPS, type DirectorAction } from "../../../contract/director";
import { writeRunningDigits } from "../../../public/js/common/running-digits";
import { setText } from "../../../public/js/common/write";
import { element } from "../dom";
import { hlSpeedText, hlText } from "../highlights/texts";
import { i18n, t } from "../i18n";
import { i18nElement } from "../page";
import { cameraRows, clockText, driverText, isRace, SEPARATOR } from "./console-core";
import { airOf, type ConsoleState, canCommand, hasSnapshot, type View } from "./console-state";
import { createRowKeeper } from "./rows";

interface DeskActions {
  selectCar(carIdx: number): void;
  cut(camera?: string): void;
  setSpeed(speed: number): void;
  command(action: DirectorAction, details?: { seconds: number }): void;
}

export function createDesk(actions: DeskActions): View {
  const button = (onClick: () => void, key?: string) => {
    const properties = { className: "btn-live", type: "button" };
    const made = key ? i18nElement("button", properties, key) : element("button", properties);
    made.addEventListener("click", onClick);
    return made;
  };
  const output = element("strong", { className: "dc-output" });
  const picture = element("span", { className: "dc-picture" });
  const clock = element("span", { className: "dc-clock" });
  const live = button(() => actions.command("live"));
  const drivers = element("select", { dataset: { i18nAttr: "aria-label:director.desk.driver" } });
  drivers.addEventListener("change", () => actions.selectCar(Number(drivers.value)));
  const show = button(() => actions.cut(), "director.desk.showDriver");
  const steps = DIRECTOR_STEPS.map((seconds) => button(() => actions.command("replay", { seconds })));
  const pause = button(() => actions.command("pause"), "director.desk.pause");
  const play = button(() => actions.command("play"), "director.desk.play");
  const speeds = DIRECTOR_SPEEDS.map((speed) => button(() => actions.setSpeed(speed)));
  const cameras = element("div", { className: "dc-cameras" });
  const keepCameras = createRowKeeper(cameras);
  const keepDrivers = createRowKeeper(drivers);
  const hint = element("p", { className: "hint" });
  const message = element("p", { className: "dc-message", attributes: { role: "status" } });

  const group = (label: string, buttons: HTMLElement[]) =>
    element(
      "div",
      { className: "dc-group", attributes: { role: "group" }, dataset: { i18nAttr: `aria-label:${label}` } },
      buttons,
    );
  const desk = element("section", { className: "dc-desk" }, [
    element("div", { className: "dc-tally" }, [output, picture, clock, live]),
    element("div", { className: "dc-controls" }, [
      element("div", { className: "dc-group" }, [drivers, show]),
      group("director.desk.replay", steps),
      group("director.desk.playback", [pause, play]),
      group("director.desk.speed", speeds),
    ]),
    cameras,
    element("footer", { className: "dc-desk-foot" }, [message, hint]),
  ]);

  function cameraRow(label: string, names: readonly string[]) {
    return {
      key: label,
      shows: [names, i18n.locale()],
      build: () =>
        element("div", { className: "dc-camera-row" }, [
          i18nElement("span", { className: "hint" }, label),
          group(
            label,
            names.map((name) => {
              const made = button(() => actions.cut(name));
              made.dataset["camera"] = name;
              made.textContent = name;
              return made;
            }),
          ),
        ]),
    };
  }

  function drawAir(state: ConsoleState): void {
    const air = airOf(state);
    setText(output, t(`director.desk.output.${air}`));
    setText(picture, pictureText(state));
    picture.title = picture.textContent;
    writeRunningDigits(clock, pictureClock(state));
    setText(live, t(state.snapshot.replay.onAir ? "director.desk.backToLive" : "director.desk.live"));
    live.dataset["live"] = String(air === "live");
  }

  function drawDrivers({ snapshot, carIdx }: ConsoleState): void {
    const byCar = snapshot.drivers.toSorted((one, other) => one.carIdx - other.carIdx);
    keepDrivers(
      byCar.map((driver) => {
        const text = driverText(driver);
        const build = () => element("option", { value: driver.carIdx, text });
        return { key: driver.carIdx, shows: text, build };
      }),
    );
    drivers.value = String(carIdx ?? "");
    drivers.title = drivers.selectedOptions[0]?.text ?? "";
  }

  function drawCameras(state: ConsoleState, canCut: boolean): void {
    const { main, others } = cameraRows(state.snapshot.cameras);
    keepCameras(
      [cameraRow("director.desk.mainCameras", main), cameraRow("director.desk.otherCameras", others)].filter(
        ({ shows }) => shows[0]!.length > 0,
      ),
    );
    for (const camera of cameras.querySelectorAll("button")) {
      const name = camera.dataset["camera"]!;
      camera.disabled = !canCut;
      camera.setAttribute("aria-pressed", String(name === state.camera));
    }
  }

  function drawButtons(state: ConsoleState, canAct: boolean): void {
    for (const [index, step] of steps.entries()) {
      setText(step, t("director.desk.back", { seconds: DIRECTOR_STEPS[index] }));
      step.disabled = !canAct || !isRace(state.snapshot);
    }
    for (const [index, speed] of speeds.entries()) {
      setText(speed, hlSpeedText(DIRECTOR_SPEEDS[index]));
      speed.setAttribute("aria-pressed", String(DIRECTOR_SPEEDS[index] === state.speed));
    }
    for (const other of [pause, play, ...speeds]) other.disabled = !canAct;
    // It also ends a reel or a scan.
    live.disabled = state.isBusy || state.isLost || !state.snapshot.available;
  }

  function drawFoot(state: ConsoleState): void {
    const text = hlText(state.message.text);
    message.hidden = !text;
    message.classList.toggle("error", state.message.isError);
    setText(message, text);
    setText(hint, hintText(state));
    // A line of its own height would push the buttons from under the pointer.
    hint.title = hint.textContent;
    message.title = text;
  }

  return {
    element: desk,
    draw(state) {
      const canAct = canCommand(state);
      const canCut = canAct && state.carIdx !== null;
      drawAir(state);
      drawDrivers(state);
      show.disabled = !canCut;
      drawCameras(state, canCut);
      drawButtons(state, canAct);
      drawFoot(state);
    },
  };
}

const cameraOnAir = ({ snapshot: { cameras, replay } }: ConsoleState): string | undefined =>
  cameras.find(({ GroupNum }) => GroupNum === replay.camGroupNumber)?.GroupName;

function pictureText(state: ConsoleState): string {
  const { drivers, replay } = state.snapshot;
  const driver = drivers.find(({ carIdx }) => carIdx === replay.camCarIdx);
  if (!driver) return t("director.desk.waitingCamera");
  const camera = cameraOnAir(state) ?? t("director.desk.camera");
  return [`#${driver.carNumber} ${driver.name}`, camera].join(SEPARATOR);
}

function pictureClock(state: ConsoleState): string {
  if (airOf(state) === "none") return "";
  const { onAir, sessionTime, speed } = state.snapshot.replay;
  return [
    t(onAir ? "director.desk.clock.replay" : "director.desk.clock.live"),
    clockText(sessionTime),
    speed === 0 ? t("director.desk.clock.paused") : hlSpeedText(speed),
  ].join(SEPARATOR);
}

function hintText(state: ConsoleState): string {
  const { snapshot } = state;
  if (!hasSnapshot(state)) return t("director.desk.hint.connecting");
  if (snapshot.unavailableReason) return i18n.message(snapshot.unavailableReason);
  return t(isRace(snapshot) ? "director.desk.hint.race" : "director.desk.hint.timed");
}
