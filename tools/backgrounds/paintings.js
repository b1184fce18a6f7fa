// The pictures themselves, for a browser's canvas. Text stands on them, so none strays far from the page's colour.

const width = 780;
const height = 1688;

/** Page colour, a light and a dark wash over it, and the colour of sun and moon: red, green, blue. */
const themes = {
  white: { page: [250, 251, 254], light: [255, 255, 255], wash: [148, 176, 205], glow: [255, 246, 222] },
  sepia: { page: [255, 249, 232], light: [255, 254, 246], wash: [205, 166, 118], glow: [255, 238, 196] },
  green: { page: [203, 244, 214], light: [226, 252, 232], wash: [92, 160, 122], glow: [244, 255, 226] },
  night: { page: [11, 11, 11], light: [36, 42, 50], wash: [62, 80, 102], glow: [66, 78, 94] },
};

const paintings = { paper, soft, landscape, moon };

export function paint(theme, background) {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  const colors = themes[theme];
  context.fillStyle = rgba(colors.page);
  context.fillRect(0, 0, width, height);
  paintings[background](context, colors, theme === 'night');
  return canvas;
}

function rgba([red, green, blue], alpha = 1) {
  return `rgba(${red}, ${green}, ${blue}, ${alpha})`;
}

/** The same numbers from 0 to 1 every time, so that the pictures only change when someone changes them. */
function dice(seed) {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

/** Smooth heights along a line: a few octaves of waves between random points. */
function ridge(random, roughness) {
  const octaves = Array.from({ length: 6 }, (_, octave) => ({
    points: Array.from({ length: 3 * 2 ** octave + 3 }, random),
    weight: roughness ** octave,
  }));
  const total = octaves.reduce((sum, { weight }) => sum + weight, 0);
  return (x) =>
    octaves.reduce((sum, { points, weight }) => {
      const place = x * (points.length - 2);
      const index = Math.floor(place);
      const step = place - index;
      const eased = step * step * (3 - 2 * step);
      return sum + weight * (points[index] + (points[index + 1] - points[index]) * eased);
    }, 0) / total;
}

function fillBelow(context, topAt, style) {
  context.beginPath();
  context.moveTo(0, height);
  for (let x = 0; x <= width; x += 2) context.lineTo(x, topAt(x / width));
  context.lineTo(width, height);
  context.fillStyle = style;
  context.fill();
}

function fade(context, top, bottom, ...stops) {
  const gradient = context.createLinearGradient(0, top, 0, bottom);
  for (const [at, color] of stops) gradient.addColorStop(at, color);
  return gradient;
}

function glow(context, x, y, radius, ...stops) {
  const gradient = context.createRadialGradient(x, y, 0, x, y, radius);
  for (const [at, color] of stops) gradient.addColorStop(at, color);
  context.fillStyle = gradient;
  context.fillRect(0, 0, width, height);
}

/** Handmade paper: an uneven sheet with fibres in it. */
function paper(context, { light, wash }, isNight) {
  const random = dice(7);
  for (const [grain, strength] of [
    [60, 0.1],
    [9, 0.1],
    [2, 0.13],
  ]) {
    context.drawImage(speckles(random, grain, light, wash, isNight ? strength * 1.2 : strength), 0, 0, width, height);
  }
  context.lineCap = 'round';
  for (let i = 0; i < 1100; i++) {
    const x = random() * width;
    const y = random() * height;
    const angle = random() * Math.PI;
    const length = 8 + 34 * random() ** 2;
    const bend = (random() - 0.5) * length;
    const [dx, dy] = [Math.cos(angle) * length, Math.sin(angle) * length];
    context.strokeStyle = rgba(random() < 0.4 ? light : wash, 0.1 + 0.2 * random());
    context.lineWidth = 0.7 + 0.9 * random();
    context.beginPath();
    context.moveTo(x, y);
    context.quadraticCurveTo(x + dx / 2 - bend * Math.sin(angle), y + dy / 2 + bend * Math.cos(angle), x + dx, y + dy);
    context.stroke();
  }
}

/** Random spots of two colours, small; they become soft when drawn larger. */
function speckles(random, grain, light, wash, strength) {
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(width / grain);
  canvas.height = Math.ceil(height / grain);
  const context = canvas.getContext('2d');
  for (let y = 0; y < canvas.height; y++) {
    for (let x = 0; x < canvas.width; x++) {
      const lift = random() * 2 - 1;
      context.fillStyle = rgba(lift > 0 ? light : wash, Math.abs(lift) * strength);
      context.fillRect(x, y, 1, 1);
    }
  }
  return canvas;
}

/** Silk in slow folds. */
function soft(context, { light, wash }, isNight) {
  const random = dice(21);
  context.filter = 'blur(9px)';
  for (let fold = 0; fold < 9; fold++) {
    const [phase, second] = [random() * 7, random() * 7];
    const base = ((fold + 0.2) / 8) * height;
    const topAt = (x) => base - 260 * x + 95 * Math.sin(3.4 * x + phase) + 34 * Math.sin(6.1 * x + second);
    const strength = isNight ? 0.17 : 0.13;
    for (const [below, color, alpha] of [
      [0, wash, strength],
      [70, light, isNight ? strength * 2 : strength * 4],
    ]) {
      const [top, bottom] = [base - 330 + below, base + 240 + below];
      fillBelow(
        context,
        (x) => topAt(x) + below,
        fade(context, top, bottom, [0, rgba(color, 0)], [0.45, rgba(color, alpha)], [1, rgba(color, 0)]),
      );
    }
  }
  context.filter = 'none';
}

/** Hills behind hills in the mist, and a low sun. */
function landscape(context, { page, light, wash, glow: sun }, isNight) {
  const random = dice(12);
  glow(context, width * 0.3, height * 0.56, 420, [0, rgba(sun, isNight ? 0.35 : 0.7)], [1, rgba(sun, 0)]);
  context.fillStyle = rgba(isNight ? sun : light, isNight ? 0.5 : 0.9);
  context.beginPath();
  context.arc(width * 0.3, height * 0.56, 46, 0, 7);
  context.fill();
  for (let hill = 0; hill < 6; hill++) {
    const crest = ridge(random, 0.5);
    const base = height * (0.62 + 0.068 * hill);
    const rise = 330 - 34 * hill;
    const strength = (isNight ? 0.2 : 0.13) + 0.045 * hill;
    fillBelow(
      context,
      (x) => base - rise * (crest(x) - 0.35),
      fade(context, base - rise * 0.5, base + 230, [0, rgba(wash, strength)], [1, rgba(page, 0.55)]),
    );
  }
  birds(context, wash, random);
}

function birds(context, wash, random) {
  context.strokeStyle = rgba(wash, 0.55);
  context.lineWidth = 2.2;
  context.lineCap = 'round';
  for (let i = 0; i < 5; i++) {
    const x = width * 0.52 + i * 34 + 12 * random();
    const y = height * 0.47 + 24 * Math.abs(i - 1.6) + 10 * random();
    const wing = 10 + 5 * random();
    context.beginPath();
    context.moveTo(x - wing, y - wing * 0.5);
    context.quadraticCurveTo(x - wing * 0.3, y - wing * 0.55, x, y);
    context.quadraticCurveTo(x + wing * 0.3, y - wing * 0.55, x + wing, y - wing * 0.4);
    context.stroke();
  }
}

/** A full moon in the upper right corner behind thin clouds. */
function moon(context, { page, light, wash, glow: shine }, isNight) {
  const random = dice(33);
  const [x, y, radius] = [width * 0.76, height * 0.13, 92];
  context.fillStyle = fade(context, 0, height, [0, rgba(wash, isNight ? 0.3 : 0.26)], [0.6, rgba(wash, 0)]);
  context.fillRect(0, 0, width, height);
  if (isNight) {
    for (let i = 0; i < 150; i++) {
      context.fillStyle = rgba(wash, 0.3 + 0.7 * random());
      context.beginPath();
      context.arc(random() * width, random() ** 1.6 * height * 0.7, 0.7 + 1.1 * random(), 0, 7);
      context.fill();
    }
  }
  const halo = isNight ? 0.5 : 0.85;
  glow(context, x, y, 470, [0, rgba(shine, halo)], [0.2, rgba(shine, halo * 0.55)], [1, rgba(shine, 0)]);
  context.fillStyle = rgba(isNight ? shine : light, isNight ? 0.62 : 0.95);
  context.beginPath();
  context.arc(x, y, radius, 0, 7);
  context.fill();
  context.save();
  context.clip();
  context.filter = 'blur(7px)';
  context.fillStyle = rgba(isNight ? page : wash, isNight ? 0.22 : 0.2);
  const seas = [
    [-30, -26, 30],
    [12, -40, 17],
    [26, 4, 25],
    [-14, 34, 21],
    [40, 42, 14],
    [-56, 18, 13],
  ];
  for (const [dx, dy, size] of seas) {
    context.beginPath();
    context.ellipse(x + dx, y + dy, size, size * 0.76, 0.5, 0, 7);
    context.fill();
  }
  context.restore();
  context.filter = 'blur(12px)';
  for (let i = 0; i < 16; i++) {
    const length = 90 + 190 * random();
    context.fillStyle = rgba(random() < 0.5 ? light : wash, isNight ? 0.2 : 0.24);
    context.beginPath();
    context.ellipse(width * (0.3 + 0.75 * random()), y + 40 + 260 * random(), length, 5 + 9 * random(), -0.06, 0, 7);
    context.fill();
  }
  context.filter = 'none';
}
