#!/bin/bash
# Runs a command in the project as on another release of Debian, where all programs have other versions:
#
#   scripts/onDebian.sh trixie npm test
#   scripts/onDebian.sh --new trixie npm test  # on a machine that has nothing but Node and npm
#
# Needs root and some gigabytes below /var/tmp, or in the folder SYSTEMS. The system stays there, with the project in its
# /root/orvel: the files as they are now, and what was installed and built there. Without a command, a shell opens.
set -euo pipefail
export LC_ALL=C
isNew=
if [ "${1:-}" = --new ]; then isNew=1; shift; fi
release=${1:?Which release? bookworm, trixie, forky, …}; shift
# Its folder may get emptied.
[[ $release =~ ^[a-z]+$ ]] || { echo "This is no release: $release" >&2; exit 1; }
root=$(realpath -m "${SYSTEMS:-/var/tmp/orvel-systems}")/$release
cd "$(dirname "$0")/.."

# This machine's mirror. Makers of programs have folders of these names too, but deeper.
findMirror() {
  grep -rhoE "https?://[^ /]+/$1/?( |\$)" /etc/apt/sources.list* | awk 'NR == 1 { print $1 }' || true
}

inside() {
  bwrap --bind "$root" / --dev-bind /dev /dev --proc /proc --bind /sys /sys --perms 1777 --tmpfs /tmp --cap-add ALL \
    --clearenv --setenv HOME /root --setenv TERM "${TERM:-dumb}" --setenv LANG C.UTF-8 \
    --setenv DEBIAN_FRONTEND noninteractive --setenv PATH /usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin \
    --setenv NODE_EXTRA_CA_CERTS /etc/ssl/certs/ca-certificates.crt "$@"
}

if ! which bwrap debootstrap rsync > /dev/null; then
  apt-get -qq update
  apt-get -qq install -y bubblewrap debootstrap rsync > /dev/null
fi
if [ -n "$isNew" ] || [ ! -e "$root/made" ]; then
  rm -rf --one-file-system "$root"
  mkdir -p "$root"
  # The recipe of `sid` suits all releases, also those that this machine's debootstrap doesn't know yet.
  mirror=$(findMirror debian)
  debootstrap --variant=minbase --include=ca-certificates,git,sudo "$release" "$root" ${mirror:+"$mirror" sid}
  # Everybody has the security updates, which bring newer versions of MariaDB and rsync.
  mirror=$(findMirror debian-security)
  [ -z "$mirror" ] || echo "deb $mirror $release-security main" >> "$root/etc/apt/sources.list"
  # What this machine needs to reach its packages. Its other settings may call programs that the new system lacks.
  apt-config dump | sed -nE '/^Acquire::(http|Check)/p' > "$root/etc/apt/apt.conf.d/90acquire"
  cp /etc/ssl/certs/ca-certificates.crt "$root/etc/ssl/certs/"
  cp -L /etc/resolv.conf /etc/hosts "$root/etc/"
  inside apt-get -qq update
  inside apt-get -qq install -y --no-install-recommends nodejs npm
  touch "$root/made"
fi

mkdir -p "$root/root/orvel"
# What the project has made there stays, so that nothing is built again without need.
rsync -a --delete --exclude=/.git --filter=":- .gitignore" ./ "$root/root/orvel/"
inside --chdir /root/orvel "${@:-bash}"
