/*
 * The icons of the login screen, one by one from their files: the icon set itself is a single module with every icon
 * that some page uses.
 */
import { addIcons } from 'ionicons';
import callOutline from '../../../node_modules/ionicons/dist/ionicons/svg/call-outline.svg' with {
  loader: 'text',
};
import eyeOffOutline from '../../../node_modules/ionicons/dist/ionicons/svg/eye-off-outline.svg' with {
  loader: 'text',
};
import eyeOutline from '../../../node_modules/ionicons/dist/ionicons/svg/eye-outline.svg' with {
  loader: 'text',
};
import fingerPrint from '../../../node_modules/ionicons/dist/ionicons/svg/finger-print.svg' with {
  loader: 'text',
};
import globeOutline from '../../../node_modules/ionicons/dist/ionicons/svg/globe-outline.svg' with {
  loader: 'text',
};
import happyOutline from '../../../node_modules/ionicons/dist/ionicons/svg/happy-outline.svg' with {
  loader: 'text',
};
import keyOutline from '../../../node_modules/ionicons/dist/ionicons/svg/key-outline.svg' with {
  loader: 'text',
};
import lockClosedOutline from '../../../node_modules/ionicons/dist/ionicons/svg/lock-closed-outline.svg' with {
  loader: 'text',
};
import mailOutline from '../../../node_modules/ionicons/dist/ionicons/svg/mail-outline.svg' with {
  loader: 'text',
};
import sendOutline from '../../../node_modules/ionicons/dist/ionicons/svg/send-outline.svg' with {
  loader: 'text',
};

const icons = {
  callOutline,
  eyeOffOutline,
  eyeOutline,
  fingerPrint,
  globeOutline,
  happyOutline,
  keyOutline,
  lockClosedOutline,
  mailOutline,
  sendOutline,
};

// Written as the icon set writes them: a page that adds one of these again adds the same.
for (const [name, svg] of Object.entries(icons)) {
  addIcons({ [name]: `data:image/svg+xml;utf8,${svg.replaceAll('"', "'")}` });
}
