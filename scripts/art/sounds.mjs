/*
 * Synthesizes short sounds from written scores and stores them as audio files. A score passes
 * through play, or ringBack for the dial tone, then master for its level, and last an encoder.
 * SOUNDS become MP3 within Node; SIGNALS become M4A in a Chromium page, which records them in real
 * time. All steps share mono samples at RATE, and an encoder told another rate would change pitch
 * and length.
 */
import { Mp3Encoder } from '@breezystack/lamejs';
import { chromium } from '@playwright/test';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * npm install --no-save @breezystack/lamejs && node scripts/art/sounds.mjs
 * Plays the notification sounds, ring tones and voice-command signals below and writes them to assets/audio.
 * A score is an instrument, the seconds of one step, and a note or a pause ("-") for each step; "+" joins notes.
 */

const RATE = 44100;

/** Partials as [times the note's frequency, loudness, seconds until it has faded to a third]. */
const INSTRUMENTS = {
  marimba: {
    attack: 0.002,
    partials: [
      [1, 1, 0.22],
      [3.93, 0.25, 0.05],
      [9.2, 0.06, 0.02],
    ],
  },
  bell: {
    attack: 0.002,
    partials: [
      [1, 1, 0.7],
      [2.01, 0.45, 0.5],
      [3.02, 0.2, 0.3],
      [5.4, 0.08, 0.12],
    ],
  },
  glass: {
    attack: 0.004,
    partials: [
      [1, 1, 0.45],
      [2.76, 0.22, 0.2],
      [5.4, 0.08, 0.08],
    ],
  },
  soft: {
    attack: 0.03,
    partials: [
      [1, 1, 0.35],
      [2, 0.2, 0.25],
    ],
  },
  tone: {
    attack: 0.01,
    partials: [
      [1, 1, 60],
      [1.0594, 0.5, 60],
    ],
  },
};

/**
 * Keys become file names. Text goes to the instruments, an object to ringBack. Closing pauses
 * count towards the length: the nine steps of ring6 last 9 * 0.3 = 2.7 seconds.
 */
const SOUNDS = {
  notification1: 'marimba 0.1 E5 G5 C6',
  notification2: 'marimba 0.12 C6 G5',
  notification4: 'bell 0.16 G5 C6',
  notification6: 'glass 0.09 A5 - A5',
  notification10: 'soft 0.14 D5 A5 D6',
  notification11: 'marimba 0.08 C5 E5 G5 C6 E6',
  notification12: 'bell 0.2 E6',
  notification13: 'glass 0.12 E6 B5 G#5',
  notification15: 'soft 0.18 F5+A5 C6+F6',
  notification17: 'marimba 0.07 G5 - G5 - C6',
  notification18: 'bell 0.22 A5+E6 E5+B5',
  notification20: 'glass 0.1 C6 D6 G6 - D6',
  ring1: 'marimba 0.14 E5 G5 C6 G5 E5 G5 C6 - - - E5 G5 C6 G5 E5 G5 C6 - - - - -',
  ring2: 'bell 0.22 G5 E5 C5 - G5 E5 C5 - - - - -',
  ring3: 'glass 0.11 A5 E6 A5 E6 A5 E6 - - - - A5 E6 A5 E6 A5 E6 - - - - - -',
  ring4: 'soft 0.2 C5+E5 G5 C6 G5 D5+F5 A5 D6 A5 - - - -',
  ring5: 'marimba 0.12 C5 C6 G5 E5 F5 A5 G5 - C5 C6 G5 E5 D5 - - - - -',
  ring6: 'bell 0.3 D6 A5 B5 F#5 G5 - - - -',
  ring9: 'glass 0.16 E5 F#5 B5 E6 - - E5 F#5 B5 E6 - - - -',
  ring10: 'marimba 0.1 G5 G5 - G5 G5 - C6 E6 - - - - G5 G5 - G5 G5 - C6 E6 - - - - -',
  /** What the caller hears while it rings at the other end. */
  ring14: { frequency: 425, on: 1.5, off: 3 },
};

/** Around voice commands, on phones only. */
const SIGNALS = {
  'activate-speech': 'soft 0.12 G5 C6',
  'ok-speech': 'soft 0.1 C6 E6 G6',
  'cancel-speech': 'soft 0.14 E5 C5',
};

/**
 * The position counts semitones above C. Flats aren't listed, so scores write them as sharps.
 */
const NAMES = ['C', 'C#', 'D', 'D#', 'E', 'F', 'F#', 'G', 'G#', 'A', 'A#', 'B'];
/**
 * A4 is the reference, with index 9 and octave 4. C5 gives (0 - 9) / 12 + 5 - 4 = 0.25, so 440 * 2
 * ** 0.25, about 523 Hz. The octave is a single digit.
 */
const frequencyOf = (note) =>
  440 * 2 ** ((NAMES.indexOf(note.slice(0, -1)) - 9) / 12 + Number(note.at(-1)) - 4);

function play(score) {
  if (typeof score === 'object') return ringBack(score);
  const [name, step, ...notes] = score.split(' ');
  const { attack, partials } = INSTRUMENTS[name];
  // A last note gets three fading times to die away, down to about 5 percent. The single bell note
  // of notification12 lasts 0.2 + 2.1 = 2.3 seconds. A closing pause leaves that room itself.
  const rest = notes.at(-1) === '-' ? 0 : 3 * partials[0][2];
  const samples = new Float32Array(Math.round((notes.length * step + rest) * RATE));
  notes.forEach((chord, at) => {
    // A pause adds nothing but still takes its step, while earlier notes ring on through it.
    for (const note of chord === '-' ? [] : chord.split('+')) {
      for (const [times, loudness, fading] of partials) {
        const turn = (2 * Math.PI * frequencyOf(note) * times) / RATE;
        const start = Math.round(at * step * RATE);
        for (let n = 0; start + n < samples.length; n++) {
          const second = n / RATE;
          // Rising over the attack instead of starting at full loudness avoids a click.
          const swell = Math.min(second / attack, 1);
          // Adding lets chords and fading notes overlap. Sums may pass 1 here, as master scales
          // them afterwards.
          samples[start + n] += loudness * swell * Math.exp(-second / fading) * Math.sin(turn * n);
        }
      }
    }
  });
  return samples;
}

function ringBack({ frequency, on, off }) {
  return Float32Array.from({ length: (on + off) * RATE }, (_, n) => {
    // Ramps of 10 milliseconds at both ends of the tone. Past its end the value is negative, and
    // the clamp below makes that the silence.
    const edge = Math.min(n / RATE, on - n / RATE) / 0.01;
    return Math.sin((2 * Math.PI * frequency * n) / RATE) * Math.max(0, Math.min(1, edge)) * 0.5;
  });
}

/** All equally loud, and silent at the end. */
function master(samples) {
  const peak = samples.reduce((top, value) => Math.max(top, Math.abs(value)), 0);
  const power = Math.sqrt(samples.reduce((sum, value) => sum + value * value, 0) / samples.length);
  // Aims at an average power of 0.14 unless peaks would pass 0.7. The ring-back tone, with peak
  // 0.5 and power about 0.204, gets 0.686 from the second bound. The score must hold some sound,
  // as silence would divide by zero.
  const gain = Math.min(0.7 / peak, 0.14 / power);
  const fade = 0.04 * RATE;
  return samples.map((value, n) => value * gain * Math.min(1, (samples.length - n) / fade));
}

function mp3(samples) {
  const encoder = new Mp3Encoder(1, RATE, 64);
  // The peak of 0.7 from master keeps the values within 16 bits; larger ones would wrap around.
  const whole = Int16Array.from(samples, (value) => value * 32767);
  const parts = [];
  // An MP3 frame holds 1152 samples; the last piece may be shorter.
  for (let at = 0; at < whole.length; at += 1152)
    parts.push(encoder.encodeBuffer(whole.subarray(at, at + 1152)));
  // The encoder holds samples back, so without flush the end would be missing.
  return Buffer.concat([...parts, encoder.flush()].map((part) => Buffer.from(part)));
}

/** The browser's own recorder writes these. */
async function m4a(page, samples) {
  // The function runs in the page and sees nothing of this module, so samples and rate go in as
  // plain values and the bytes return as base64 text.
  const text = await page.evaluate(
    async ([values, rate]) => {
      const context = new AudioContext({ sampleRate: rate });
      const source = context.createBufferSource();
      source.buffer = context.createBuffer(1, values.length, rate);
      source.buffer.copyToChannel(Float32Array.from(values), 0);
      const target = context.createMediaStreamDestination();
      source.connect(target);
      const recorder = new MediaRecorder(target.stream, { mimeType: 'audio/mp4', audioBitsPerSecond: 48000 });
      // Without an interval for start(), the data arrive in one piece after stop().
      const recorded = new Promise((done) => (recorder.ondataavailable = ({ data }) => done(data)));
      // Recording begins before the sound so that its first moment isn't lost.
      recorder.start();
      source.start();
      source.onended = () => recorder.stop();
      const bytes = new Uint8Array(await (await recorded).arrayBuffer());
      // Each byte becomes an argument, which suits only short recordings: about 1.3 seconds at 48
      // kbit/s are some 8 kB.
      return btoa(String.fromCharCode(...bytes));
    },
    [Array.from(samples), RATE],
  );
  return Buffer.from(text, 'base64');
}

const folder = join(import.meta.dirname, '../../assets/audio');
mkdirSync(folder, { recursive: true });
for (const [name, score] of Object.entries(SOUNDS))
  writeFileSync(join(folder, `${name}.mp3`), mp3(master(play(score))));

/**
 * Without this flag the audio context could wait for a click, the sound would never end, and m4a
 * would wait with it.
 */
const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
  args: ['--autoplay-policy=no-user-gesture-required'],
});
const page = await browser.newPage();
for (const [name, score] of Object.entries(SIGNALS))
  writeFileSync(join(folder, `${name}.m4a`), await m4a(page, master(play(score))));
await browser.close();
