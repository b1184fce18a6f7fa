/** Lets the reader choose one file of the device; undefined when none was chosen. Call it from a tap. */
export function pickFile(accept = ''): Promise<File | undefined> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept;
    // Some browsers forget an element that isn't on the page before the choice is made.
    input.hidden = true;
    document.body.append(input);
    const finish = () => {
      input.remove();
      resolve(input.files?.[0]);
    };
    input.addEventListener('change', finish);
    input.addEventListener('cancel', finish);
    input.click();
  });
}
