// A painted stand-in for race footage: bright sky, restless trees and crowd, kerbs, blurred asphalt and cars, so that
// graphics are judged over what a stream really shows behind them. Runs inside a browser page and knows nothing else.

export function paintFootage(width: number, height: number): string {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  const pen = canvas.getContext("2d")!;
  let seed = 7;
  const random = () => {
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  const between = (from: number, to: number) => from + (to - from) * random();
  const horizon = height * 0.38;

  const sky = pen.createLinearGradient(0, 0, 0, horizon);
  sky.addColorStop(0, "#7fa9d6");
  sky.addColorStop(1, "#e8eef2");
  pen.fillStyle = sky;
  pen.fillRect(0, 0, width, horizon);

  pen.fillStyle = "#2c4a22";
  pen.fillRect(0, horizon * 0.75, width, horizon);
  for (let tree = 0; tree < 2600; tree++) {
    pen.fillStyle = `hsl(${between(80, 130)} ${between(25, 55)}% ${between(14, 44)}%)`;
    pen.beginPath();
    pen.ellipse(
      random() * width,
      horizon - random() ** 2 * height * 0.2,
      between(6, 26),
      between(5, 20),
      0,
      0,
      7,
    );
    pen.fill();
  }
  // The grandstand stands where the tower will.
  pen.fillStyle = "#c9ccd2";
  pen.fillRect(0, horizon * 0.35, width * 0.46, horizon * 0.8);
  for (let spectator = 0; spectator < 9000; spectator++) {
    pen.fillStyle = `hsl(${random() * 360} ${between(20, 90)}% ${between(25, 85)}%)`;
    pen.fillRect(random() * width * 0.45, horizon * between(0.42, 1.1), 5, 7);
  }

  const asphalt = pen.createLinearGradient(0, horizon, 0, height);
  asphalt.addColorStop(0, "#8b8d90");
  asphalt.addColorStop(1, "#4b4d52");
  pen.fillStyle = "#5f8a3a";
  pen.fillRect(0, horizon * 1.12, width, height);
  pen.fillStyle = asphalt;
  pen.beginPath();
  pen.moveTo(0, height * 0.5);
  pen.lineTo(width, height * 0.44);
  pen.lineTo(width, height);
  pen.lineTo(0, height);
  pen.fill();
  for (let streak = 0; streak < 500; streak++) {
    pen.fillStyle = `rgb(255 255 255 / ${between(0, 9)}%)`;
    pen.fillRect(random() * width, between(height * 0.5, height), between(80, 600), between(1, 4));
  }
  for (let block = 0; block < 40; block++) {
    pen.fillStyle = block % 2 ? "#e9e9ea" : "#c8281f";
    pen.fillRect(block * 50, height * 0.5 - block * 1.6, 50, 26);
  }
  const cars = ["#f7d417", "#1769d2", "#f4f5f7", "#e8501d", "#1c9a55", "#d3167d"];
  cars.forEach((colour, car) => {
    const scale = 0.5 + car * 0.16;
    pen.save();
    pen.translate(width * (0.02 + car * 0.165), height * (0.56 + car * 0.055));
    pen.scale(scale, scale);
    pen.filter = "blur(2px)";
    pen.fillStyle = "rgb(0 0 0 / 45%)";
    pen.fillRect(-8, 74, 320, 20);
    pen.fillStyle = colour;
    pen.fillRect(0, 34, 300, 44);
    pen.fillRect(80, 8, 130, 40);
    pen.fillStyle = "#101114";
    pen.fillRect(96, 14, 96, 24);
    for (const wheel of [54, 244]) {
      pen.beginPath();
      pen.arc(wheel, 78, 24, 0, 7);
      pen.fill();
    }
    pen.restore();
  });
  return canvas.toDataURL("image/jpeg", 0.9);
}
