/*
 * Records speech with the native plugin where there is one, and otherwise with the browser's
 * MediaRecorder behind the same interface. In the browser, starting keeps the recorder, its pieces
 * and its start time in one module variable; stopping takes them from there and answers with the
 * sound as base64. Starting while one is kept, or stopping without one, rejects.
 */
import { nativePlugin } from '../native-host';
import { blobToBase64 } from './base64';

export interface Recording {
  value: { recordDataBase64: string; mimeType: string; msDuration: number };
}

interface VoiceRecorderSide {
  canDeviceVoiceRecord(): Promise<{ value: boolean }>;
  requestAudioRecordingPermission(): Promise<{ value: boolean }>;
  hasAudioRecordingPermission(): Promise<{ value: boolean }>;
  startRecording(): Promise<{ value: boolean }>;
  stopRecording(): Promise<Recording>;
}

export function voiceRecorder(): VoiceRecorderSide {
  return (nativePlugin<VoiceRecorderSide>('VoiceRecorder') as VoiceRecorderSide) ?? browserRecorder;
}

let running: { recorder: MediaRecorder; pieces: Blob[]; since: number } | undefined;

/** Bits a second: enough for words, and a minute of them still passes through the channel. */
const SPEECH = 24_000;

const openMicrophone = async () => navigator.mediaDevices.getUserMedia({ audio: true });
export const closeMicrophone = (stream: MediaStream) => stream.getTracks().forEach((track) => track.stop());

const browserRecorder: VoiceRecorderSide = {
  canDeviceVoiceRecord: async () => ({
    value: !!navigator.mediaDevices && typeof MediaRecorder !== 'undefined',
  }),
  /** A browser asks when the microphone is wanted, so it is opened for a moment. */
  requestAudioRecordingPermission: () =>
    openMicrophone().then(
      (stream) => {
        closeMicrophone(stream);
        return { value: true };
      },
      () => ({ value: false }),
    ),
  async hasAudioRecordingPermission() {
    // Looks without prompting the user; a permission still undecided counts as false.
    const { state } = await navigator.permissions.query({ name: 'microphone' });
    return { value: state === 'granted' };
  },
  async startRecording() {
    if (running) throw new Error('A recording is already running.');
    const recorder = new MediaRecorder(await openMicrophone(), { audioBitsPerSecond: SPEECH });
    const pieces: Blob[] = [];
    recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data));
    recorder.start();
    // Set only once recording has begun, so a refused microphone leaves nothing to stop.
    running = { recorder, pieces, since: Date.now() };
    return { value: true };
  },
  async stopRecording() {
    if (!running) throw new Error('No recording is running.');
    const { recorder, pieces, since } = running;
    // Cleared before the first wait, so a second stop rejects instead of stopping the same
    // recorder again.
    running = undefined;
    const stopped = new Promise((resolve) => recorder.addEventListener('stop', resolve));
    recorder.stop();
    // Started without a time slice, the recorder hands over its data on stopping, just before this
    // event; without the wait the pieces would still be empty.
    await stopped;
    closeMicrophone(recorder.stream);
    const recordDataBase64 = await blobToBase64(new Blob(pieces));
    return { value: { recordDataBase64, mimeType: recorder.mimeType, msDuration: Date.now() - since } };
  },
};
