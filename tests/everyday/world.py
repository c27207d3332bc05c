"""What all worlds share: a world has rules, which are sentences that a user would say, and checks what must hold after each step."""
from hypothesis.stateful import RuleBasedStateMachine, invariant

stories = []
asked_for = set()


def spared(fault):
    """Whether a rule has to wait until this known fault is mended. `--with FAULT` runs it all the same, and `--with all` runs all."""
    return not asked_for & {fault, "all"}


def story(world, fault=None):
    """What a world has told once. Its steps can be copied from there."""
    return lambda steps: stories.append((world, fault, steps)) or steps


class World(RuleBasedStateMachine):
    @invariant()
    def holds(self): self.check()


class Teller:
    """Takes the steps of a story."""

    def __init__(self, world): self.world = world

    def __getattr__(self, name):
        def step(**values):
            getattr(self.world, name)(**values)
            self.world.check()
        return step


def tell(world, steps):
    state = world()
    try:
        state.begin()
        steps(Teller(state))
    except BaseException:
        print(f"In the story {steps.__name__}:", flush=True)
        raise
    finally: state.teardown()
