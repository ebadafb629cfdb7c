// Set before zone.js starts. Looking through every `on…` property of the browser for something to patch takes
// it longer than all the rest; here events are listened to with `addEventListener`.
(globalThis as { __Zone_disable_on_property?: boolean }).__Zone_disable_on_property = true;
