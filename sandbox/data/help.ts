/** Help texts by topic, as the back-end's editors write them: simple HTML, permission marks, diagrams. */
export const HELP: Readonly<Record<string, string>> = {
  app: `<h3>Primeros pasos</h3><p>Desde el inicio se llega a todo lo que su perfil permite. El menú de la izquierda
    repite los accesos más usados.</p><ul><li><b>Reservas</b>: servicios para otro momento.</li>
    <li><b>Listado de servicios</b>: lo que está en marcha.</li></ul>`,
  usuarios: `<h3>Usuarios</h3><p>Escriba una o varias palabras: se buscan en el nombre, el correo, los teléfonos y el
    rol, sin distinguir acentos. Pulse <b>Intro</b> para buscar entre todos los usuarios.</p>
    <p hasPermission="users.canBan">Puede bloquear una cuenta desde su ficha.</p>`,
  'ficha-usuario': `<h3>Ficha de usuario</h3><p>El escudo verde indica que el dato está validado. Al cambiar el teléfono
    o el correo hay que validarlo de nuevo.</p>`,
  'cuenta-usuario': `<h3>Su cuenta</h3><p>Mantenga al día su teléfono: los avisos del taxi llegan a ese número.</p>`,
  validation: `<h3>Validación</h3><p>Pida un PIN y escríbalo antes de que caduque. Si no lo recibe, espere a que acabe la
    cuenta atrás y pida otro.</p>`,
  areas: `<h3>Áreas</h3><p>Un área agrupa poblaciones. Las flotas vinculadas trabajan en todas ellas.</p>`,
  flotas: `<h3>Flotas</h3><p>Una flota tiene conductores, vehículos, zonas y tarifas propios.</p>
    <pre class="mermaid">graph LR; Empresa-->Flota; Flota-->Conductores; Flota-->Vehículos</pre>`,
  'ficha-flota': `<h3>Ficha de flota</h3><p>Las comisiones se aplican a los servicios derivados y liberados.</p>`,
  poblaciones: `<h3>Poblaciones</h3><p>El alias, de cinco letras como máximo, se muestra junto al nombre.</p>`,
  notificaciones: `<h3>Notificaciones</h3><p>Al tocar una notificación se abre el registro del que habla.</p>`,
};

export const OTHER_HELP = '<p>Todavía no hay ayuda escrita para esta pantalla.</p>';
