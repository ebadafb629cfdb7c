import { guardDoubleClicks } from './double-clicks';

it('lets the second half of a double click press nothing that has just come or gone', () => {
  document.body.innerHTML =
    '<div class="ion-page"><button id="open"></button><button id="below"></button></div><ion-alert><button id="yes"></button></ion-alert>';
  guardDoubleClicks(document);
  const heard: string[] = [];
  for (const button of document.querySelectorAll('button')) button.onclick = () => heard.push(button.id);
  const click = (id: string, detail: number) =>
    document.getElementById(id)!.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  click('open', 1);
  click('yes', 2);
  click('yes', 1);
  click('below', 2);
  // Steps are pressed as fast as one likes, and the keyboard counts no clicks.
  click('open', 1);
  click('open', 2);
  click('yes', 0);
  expect(heard).toEqual(['open', 'yes', 'open', 'open', 'yes']);
});
