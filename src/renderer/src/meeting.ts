const { api } = window;

api?.onExitRequested(() => api.quit());
