/** A dragged note carries its absolute path as this type. */
export const NOTE_TYPE = "application/x-quillmarsh-note";
