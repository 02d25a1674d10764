// Problem reports.

const mostProblems = 30;

export function addProblems(cloud) {
  /** The reports that were taken, each as it came. */
  cloud.problems = [];

  cloud.answer("POST /api/v1/desktop/errors", ({ body }) => {
    if (!Array.isArray(body.errors) || body.errors.length > mostProblems) return { status: 422, text: "" };
    cloud.problems.push(body);
    return { status: 204 };
  });
}
