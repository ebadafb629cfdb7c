/** Tests that pass print nothing, so that a failure stands alone. */
export default { test: { silent: 'passed-only', reporters: ['dot'] } };
