/**
 * Builds the title and the about text from one name and one version.
 */
export const VEXILO_NAME = "Vexilo";
export const VEXILO_VERSION = "3.56.2611";
export const VEXILO_TITLE = `${VEXILO_NAME} ${VEXILO_VERSION}`;
export const VEXILO_ABOUT_PRODUCT = `${VEXILO_NAME}(${VEXILO_VERSION})`;
