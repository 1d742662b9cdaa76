import type { CategoryArticle } from "../articles";

export const recording: readonly CategoryArticle[] = [
  {
    id: "voice-memos",
    title: "Record a sermon or a thought",
    summary: "Type /record in a note, and Quillmarsh listens while you go on writing.",
    body: `Type / and choose "Record audio". The first time, your system may ask whether Quillmarsh can use the microphone.

Go on as you like: write, look up verses, open other notes. **Save** puts the recording at the caret, or below the paragraph if that stands among its words; **Discard** drops it.

It plays right there in the note, with its sound drawn as a line that you can click. Closing the note saves it, too, and after a crash it is still there.

Once voice transcription is set up, a right click on a recording writes down its words.`,
  },
  {
    id: "video-clips",
    title: "Record a video",
    summary: "The same with the camera: a greeting, a lesson, or a drawing as you explain it.",
    body: `Type / in a note and choose "Record video". A small picture shows what the camera sees. **Save** puts the clip into the note, **Discard** drops it.

Videos grow quickly. Under Settings → Recording you choose a lower resolution for long ones.

To use a film that you already have, drop it into the note, or type / and choose "Video". It is copied into your study, so the note keeps working when you move the folder.`,
  },
  {
    id: "recording-settings",
    title: "Set up your recordings",
    summary: "Choose where recordings go, what they are called, and how they sound.",
    body: `All of this is under Settings → Recording:

- **"Save location"** — the folder \`recordings\`, unless you name another.
- **"Filename prefix"** — *Sermon*, for instance. Date and time follow by themselves.
- **"Format"** — choose "Most compatible" if you send recordings to others.
- **"Noise suppression"** — good for speech. Switch it off for music.

"Resolution" and "Frame rate" are for video. The settings count from the next recording on.`,
  },
];
